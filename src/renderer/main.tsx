import { createRoot } from 'react-dom/client'
import { App } from './App'
import './tema.css'
import './geral.css'

const raiz = document.getElementById('root')
if (raiz) createRoot(raiz).render(<App />)
