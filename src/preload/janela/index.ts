import type { ScriptsDasPaginas } from '#shared/scripts-das-paginas'
import { lerAparencia } from './aparencia'
import { esperarFechados, fecharAviso, largarAviso, mostrarAviso } from './avisos'
import { abrirAoLado, esperarFoco, esperarPrimeiroDesenho, prender, soltar } from './dona'
import { aplicarModos } from './modos-de-aplicativo'
import { ligarPedidos } from './pedidos'

// Carregar este script não faz nada: cada função roda no mundo em que é chamada.
export default {
  aplicarModos,
  ligarPedidos,
  esperarPrimeiroDesenho,
  abrirAoLado,
  lerAparencia,
  prender,
  soltar,
  esperarFoco,
  mostrarAviso,
  esperarFechados,
  fecharAviso,
  largarAviso,
} satisfies ScriptsDasPaginas['janela']
