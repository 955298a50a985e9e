import type {
  DefeitoDeForma,
  MotivoDaReserva,
  PastaReservada,
} from '#main/plataforma/caminhos/regras-de-caminho'
import { chaveTexto, dentroDe } from './caminhos'
import { estaMaquina, type Maquina, type Reservas } from './maquina'

const PORQUE_E_RESERVADA: Record<MotivoDaReserva, string> = {
  sistema:
    'Esta é uma pasta do sistema. São os arquivos que fazem o computador funcionar — nenhuma Obrela deve mexer neles. Escolha uma pasta de trabalho sua.',
  programas:
    'Esta pasta é dos programas instalados no computador. Liberar aqui não ajuda a Obrela e pode quebrar um programa seu. Escolha uma pasta com os seus arquivos.',
  appdata:
    'Esta é a pasta de dados dos aplicativos (AppData). Ali ficam senhas, sessões salvas e a configuração do próprio Talvim, com a chave da conta em que você entrou. Escolha uma pasta com os seus documentos.',
  perfil:
    'Esta é a sua pasta pessoal inteira — dentro dela estão AppData, chaves de acesso e tudo o que você tem no computador. Escolha algo específico, como Documentos, Downloads ou a pasta de um cliente.',
  app: 'Esta é a pasta onde o Talvim está instalado. Escolha uma pasta com os seus arquivos de trabalho.',
}

const DEFEITO_DE_FORMA: Record<DefeitoDeForma, string> = {
  relativo: 'Preciso do caminho completo da pasta, com a letra do disco (ex.: C:\\Empresa\\Financeiro).',
  dispositivo:
    'Este não é um caminho de pasta, é um acesso direto a dispositivo do Windows (\\\\?\\ ou \\\\.\\). Escolha uma pasta com os seus documentos.',
  'servidor-sem-pasta': 'Falta dizer qual pasta compartilhada do servidor (ex.: \\\\servidor\\dados).',
  administrativo:
    'Este é um compartilhamento administrativo do servidor (c$, admin$, ipc$) — dá acesso ao disco inteiro dele. Escolha a pasta compartilhada de trabalho (ex.: \\\\servidor\\dados).',
}

export const DADOS_DE_APLICATIVOS = 'appdata'

const SEM_PASTA = 'Escolha uma pasta.'
const PASTA_DE_SEGREDO =
  'Esta pasta guarda chaves de acesso e credenciais suas. Ninguém além de você deve ler isso, nem a Obrela.'
const PASTA_DE_NAVEGADOR =
  'Esta é a pasta de um navegador: senhas salvas, cookies e sessões abertas. Escolha uma pasta com os seus arquivos de trabalho.'
const raizDoDisco = (raiz: string): string =>
  `Esta é a raiz do disco (${raiz}). Liberar o disco inteiro daria à Obrela acesso a tudo no computador — escolha a pasta específica em que ela vai trabalhar.`

/** A frase da recusa, ou `null`; só olha o texto, sem tocar no disco. */
export function caminhoProibido(caminho: string, maquina: Maquina = estaMaquina): string | null {
  if (!caminho.trim()) return SEM_PASTA
  const defeito = maquina.caminhos.defeitoDeForma(caminho)
  return defeito ? DEFEITO_DE_FORMA[defeito] : chaveProibida(chaveTexto(caminho, maquina.caminhos), maquina)
}

export function chaveProibida(chave: string, maquina: Maquina = estaMaquina): string | null {
  const { caminhos } = maquina
  const raiz = caminhos.raiz(chave)
  if (raiz) return raizDoDisco(raiz)

  // Uma recusa não distingue maiúsculas nem onde o sistema distingue: um disco de lá pode não distinguir.
  const alvo = chave.toLowerCase()
  const { protegidas, exatas } = reservasDe(maquina)
  const reserva =
    protegidas.find((protegida) => dentroDe(alvo, protegida.chave, caminhos)) ??
    exatas.find((exata) => exata.chave === alvo)
  if (reserva) return PORQUE_E_RESERVADA[reserva.motivo]

  const partes = alvo.split(caminhos.regras.sep)
  if (partes.includes(DADOS_DE_APLICATIVOS)) return PORQUE_E_RESERVADA.appdata
  if (partes.some((parte) => caminhos.nomesDeSegredo.has(parte))) return PASTA_DE_SEGREDO
  return caminhos.marcasDeNavegador.some((marca) => alvo.includes(marca)) ? PASTA_DE_NAVEGADOR : null
}

export function reservasDe(maquina: Maquina): Reservas {
  maquina.reservas ??= montarReservas(maquina)
  return maquina.reservas
}

function montarReservas({ caminhos, ambiente }: Maquina): Reservas {
  const comChave = (pasta: PastaReservada) => ({
    ...pasta,
    chave: chaveTexto(pasta.caminho, caminhos).toLowerCase(),
  })
  return {
    protegidas: caminhos.montarProtegidas(ambiente()).map(comChave),
    exatas: caminhos.montarExatas(ambiente()).map(comChave),
  }
}
