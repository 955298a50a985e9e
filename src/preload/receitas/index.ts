// Roda dentro da página de um site, em um mundo à parte: os scripts dela não veem nem trocam nada daqui.
export { mostrarBarra } from '../barra'
export { ligarGravador, mudarModo } from './gravador'
export { enderecoNoQuadro } from './quadros'
export { oQueApareceu, oQueHavia } from './resposta'
export { tocar } from './tocador'
