import { createRoot } from 'react-dom/client'
import { App } from './App'
import { FalhaDeGravacao } from './navegacao/FalhaDeGravacao'
import { Anteparo } from './pecas/Anteparo'
import { mostrarNoticia, retirarNoticia, retirarNoticias, retirarNoticiasSobre } from './pecas/avisos'
import { FaixaDeAvisos } from './pecas/FaixaDeAvisos'
import { salvarAoSairDoAplicativo } from './pecas/pendentes'
import './tema.css'
import './geral.css'
import './pecas/linhas.css'

salvarAoSairDoAplicativo()
talvim.on.notification(mostrarNoticia)
talvim.on.notificacoesRevogadas((quais) => {
  if (!quais) retirarNoticias()
  else if ('sobre' in quais) retirarNoticiasSobre(quais.sobre)
  else retirarNoticia(quais.title, quais.body)
})

const raiz = document.getElementById('root')
if (raiz) {
  createRoot(raiz).render(
    <>
      <Anteparo>
        <App />
      </Anteparo>
      <FaixaDeAvisos />
      <FalhaDeGravacao />
    </>,
  )
}
