import { join } from 'node:path'
import { reiniciarLimpo } from '#main/aplicativo/contas'
import { pastaDoCliente } from '#main/conta/conta'
import { pastaDeDocumentos } from '#main/plataforma/aplicativo'
import { estaSaindo } from '#main/plataforma/ciclo/ciclo'
import { perguntar } from '#main/plataforma/perguntas/perguntas'
import { confirmar } from '#main/tela/confirmacao'
import { contarQueNaoSalva } from '#main/tela/gravacao'
import { esperarJanela, win } from '#main/tela/janela-principal'
import { escolherArquivo, escolherOndeSalvar } from '#main/tela/seletor/seletores'
import type { Atendentes } from '#shared/canais'
import type { MudancaRecusada, MudancaRestaurada, MudancaSalva } from '#shared/mudanca'
import { lugaresDaqui, tamanhoDaMudanca } from './bagagem'
import { apagarTemporarios } from './chegadas'
import { exportar } from './exportar'
import { importar } from './importar'
import { estaPelaMetade, riscarPelaMetade } from './pela-metade'
import {
  DEPOIS_DE_RESTAURAR,
  FICOU_PELA_METADE,
  GUARDE_SEPARADO,
  JA_EM_ANDAMENTO,
  recusa,
  VAI_POR_CIMA,
} from './textos'

export const canaisDaMudanca = {
  'mudanca:tamanho': tamanhoDaMudanca,
  'mudanca:exportar': (senha) => umaPorVez(() => salvarPelaTela(senha)),
  'mudanca:importar': (senha) => umaPorVez(() => restaurarPelaTela(senha)),
  'mudanca:reiniciar': reiniciarLimpo,
} satisfies Atendentes

const FILTROS = [{ nome: 'Mudança do Talvim', extensoes: ['talvim'] }]
const SO_ENTENDI = { botoes: ['Entendi'], padrao: 0, cancelar: 0 }
const DESISTIU = recusa('')

let emAndamento = false

/** Na abertura. A anotação só sai depois de ele ler o aviso. */
export async function avisarDaMudancaPelaMetade(): Promise<void> {
  const conta = pastaDoCliente()
  if (!estaPelaMetade(conta)) return
  await apagarTemporarios(lugaresDaqui())
  await esperarJanela()
  const mensagem = 'A mudança ficou pela metade'
  await perguntar({ mensagem, detalhe: FICOU_PELA_METADE, tipo: 'aviso', ...SO_ENTENDI, dona: win })
  if (!estaSaindo()) riscarPelaMetade(conta)
}

/** Os botões travam sozinhos, mas quem sai da aba e volta os encontra soltos. */
async function umaPorVez<Resultado>(fazer: () => Promise<Resultado>): Promise<Resultado | MudancaRecusada> {
  if (emAndamento) return recusa(JA_EM_ANDAMENTO)
  emAndamento = true
  try {
    return await fazer()
  } finally {
    emAndamento = false
  }
}

async function salvarPelaTela(senha: string): Promise<MudancaSalva> {
  const hoje = new Date().toISOString().slice(0, 10)
  const destino = await escolherOndeSalvar({
    titulo: 'Salvar a mudança do Talvim',
    caminhoInicial: join(pastaDeDocumentos(), `talvim-mudanca-${hoje}.talvim`),
    filtros: FILTROS,
    dona: win,
  })
  if (!destino) return DESISTIU

  const salva = await exportar(destino, senha)
  if (!salva.ok) return salva
  await perguntar({
    titulo: 'Mudança salva',
    mensagem: salva.mensagem,
    detalhe: GUARDE_SEPARADO,
    tipo: salva.incompleta ? 'aviso' : 'informacao',
    ...SO_ENTENDI,
    dona: win,
  })
  return salva
}

async function restaurarPelaTela(senha: string): Promise<MudancaRestaurada> {
  const origem = await escolherArquivo({ titulo: 'Abrir a mudança do Talvim', filtros: FILTROS, dona: win })
  if (!origem || !(await querSubstituir())) return DESISTIU

  const restaurada = await importar(origem, senha)
  if (!restaurada.ok) return restaurada
  const escolha = await perguntar({
    titulo: restaurada.incompleta ? 'Mudança restaurada só em parte' : 'Mudança restaurada',
    mensagem: restaurada.mensagem,
    detalhe: DEPOIS_DE_RESTAURAR,
    tipo: restaurada.incompleta ? 'aviso' : 'informacao',
    botoes: ['Reiniciar agora', 'Depois'],
    padrao: 0,
    cancelar: 1,
    dona: win,
  })
  if (escolha === 0) reiniciarLimpo()
  else contarQueNaoSalva()
  return restaurada
}

function querSubstituir(): Promise<boolean> {
  return confirmar('Substituir', {
    titulo: 'Substituir o que existe neste computador?',
    mensagem: 'A mudança vai por cima do que está aqui.',
    detalhe: VAI_POR_CIMA,
    tipo: 'aviso',
  })
}
