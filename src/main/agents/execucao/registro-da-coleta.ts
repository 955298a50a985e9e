import { contatoServido } from '#main/agents/origens/servido'
import { type Coleta, type Escrita, sobreQuem } from '#main/agents/runtime/coleta'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { quemE } from '#main/agents/terceiros/quem-e'
import { destinoConfirmado } from '#main/base/destinatario'
import { nomeDoArquivo } from '#main/caminhos/caminhos'
import { nomeProprio } from '#shared/mensagens'
import { linhaDaFalha } from './falha-da-ferramenta'

/** As linhas que uma execução deixa no registro de atividades quando termina. */
export function registrarColeta(runtime: Pick<AntRuntime, 'log'>, coleta: Coleta): void {
  const sobre = sobreQuem(coleta)
  if (coleta.lidos.size > 0) {
    const nomes = [...coleta.lidos].map(nomeProprio)
    const resumo = `Abriu ${nomes.length} arquivo(s): ${resumirLista(nomes)}`
    runtime.log('arquivo-lido', sobre, resumo, [...coleta.lidos].join('\n'))
  }
  if (coleta.buscas.size > 0) {
    runtime.log(
      'arquivo-lido',
      sobre,
      `Procurou nas pastas liberadas: ${resumirLista([...coleta.buscas], 3)}`,
    )
  }
  for (const escrita of coleta.escritos.values()) {
    runtime.log('arquivo-escrito', sobre, ...linhaDaEscrita(escrita))
  }
  for (const escrita of escritasSemConfirmacao(coleta)) {
    runtime.log('arquivo-escrito', sobre, ...linhaSemConfirmacao(escrita))
  }
  const semMedicao = coleta.conexoes.length - coleta.medidas
  if (semMedicao > 0) {
    runtime.log(
      'erro',
      sobre,
      `${semMedicao} de ${coleta.conexoes.length} consulta(s) a sistemas da empresa não entraram na medição de consumo: ${resumirLista(coleta.conexoes, 3)}. Isso costuma ser acesso ou teto — a consulta pode não ter acontecido.`,
      coleta.conexoes.join('\n'),
    )
  }
  if (coleta.web.size > 0) runtime.log('navegacao-web', sobre, `Na web: ${resumirLista([...coleta.web], 3)}`)
  for (const destino of coleta.whatsapp) {
    const porque = destinoConfirmado(destino, contatoServido(coleta) ?? '') ? '' : porCausaDe(coleta)
    runtime.log(
      'whatsapp-enviado',
      'contato',
      `Mensagem enviada no WhatsApp para ${quemE(destino)}${porque}.`,
    )
  }
  for (const { nome, destino } of coleta.arquivosEnviados.values()) {
    runtime.log('whatsapp-enviado', 'contato', `Arquivo enviado pelo WhatsApp: ${nome} → ${quemE(destino)}`)
  }
  if (coleta.colegas.size > 0) {
    runtime.log('tarefa-concluida', sobre, `Falou com a equipe: ${resumirLista([...coleta.colegas])}`)
  }
  for (const [ferramenta, falha] of coleta.falhas) {
    runtime.log('erro', sobre, ...linhaDaFalha(ferramenta, falha))
  }
}

/** Só aqui se lê de quem foi: o aviso diz apenas que foi um cliente. */
export function porCausaDe(coleta: Coleta): string {
  const contato = contatoServido(coleta)
  return contato ? `, por causa da mensagem de ${quemE(contato)}` : ''
}

function resumirLista(itens: readonly string[], max = 4): string {
  const resto = itens.length - max
  return itens.slice(0, max).join(', ') + (resto > 0 ? ` (+${resto})` : '')
}

function escritasSemConfirmacao({ escritasAutorizadas, escritos }: Coleta): Escrita[] {
  return [...escritasAutorizadas.values()].filter(
    ({ arquivo, desfecho }) => !desfecho && !escritos.has(arquivo.toLowerCase()),
  )
}

type Linha = [resumo: string, detalhe: string]

function linhaDaEscrita({ arquivo, copia, soCresceu }: Escrita): Linha {
  const nome = nomeDoArquivo(arquivo)
  if (!copia) return [`${soCresceu ? 'Anotou em' : 'Criou'} ${nome}`, arquivo]
  return [
    `Regravou ${nome} — cópia do original em ${nomeDoArquivo(copia)}`,
    `${arquivo}\nCópia de segurança do original: ${copia}`,
  ]
}

function linhaSemConfirmacao({ arquivo, copia }: Escrita): Linha {
  const resumo = `${nomeDoArquivo(arquivo)} possivelmente alterado — a gravação não foi confirmada`
  if (!copia) {
    const semOriginal = 'A tarefa parou antes de confirmar a gravação (o arquivo não existia antes).'
    return [resumo, `${arquivo}\n${semOriginal}`]
  }
  return [
    `${resumo}; cópia do original em ${nomeDoArquivo(copia)}`,
    `${arquivo}\nA tarefa parou antes de confirmar a gravação.\nCópia do original: ${copia}`,
  ]
}
