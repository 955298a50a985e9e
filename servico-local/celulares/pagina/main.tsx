/*
 * Mounts the phones page on the `raiz` element, and does nothing when the document has none.
 */
import { createRoot } from 'react-dom/client'
import { Celulares } from './Celulares'
import './celulares.css'

const raiz = document.getElementById('raiz')
if (raiz) createRoot(raiz).render(<Celulares />)
