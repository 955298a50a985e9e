import { registroDe } from '#main/base/texto'
import { store } from '#main/store/store'
import { type ConsultaDaOpcao, usaDadoDoCliente } from '#shared/atendimento'
import { FERRAMENTA_DO_TIPO, type LinhasDe } from '#shared/conexoes'
import { type ArquivoDeConexoes, lerComAsListas } from './arquivo'
import { emMinusculas, type Linha, lerLinhasDe, linhasDe } from './campos'
import { mudarPeloGestor } from './gravacao'

type Cadastrado = { ferramenta: string; linha: Linha }

/**
 * De quem são as linhas, cada opção do menu já disse uma vez: agora quem diz é a planilha ou a consulta, e ele não precisa
 * responder de novo. Só mexe nas que nunca passaram por aqui.
 */
export function levarEscolhasDoMenu(): void {
  const lido = lerComAsListas()
  if (!lido.ok || semEscolha(lido.arquivo).length === 0) return
  const falha = mudarPeloGestor((arquivo) => {
    for (const { ferramenta, linha } of semEscolha(arquivo))
      linha.linhasDe = oQueAsOpcoesDizem(ferramenta, emMinusculas(linha.nome))
    return null
  })
  if (falha) console.error(`[conexoes] não guardei de quem são as linhas: ${falha}`)
}

const semEscolha = ({ conexoes }: ArquivoDeConexoes): Cadastrado[] =>
  linhasDe(conexoes)
    .flatMap((linha): Cadastrado[] =>
      emMinusculas(linha.tipo) === 'planilha'
        ? [{ ferramenta: FERRAMENTA_DO_TIPO.planilha, linha }]
        : linhasDe(linha.consultas).map((consulta) => ({
            ferramenta: FERRAMENTA_DO_TIPO.banco,
            linha: consulta,
          })),
    )
    .filter(({ linha }) => linha.linhasDe === undefined)

/** Se discordam, vale a que abre menos. */
function oQueAsOpcoesDizem(ferramenta: string, nome: string): LinhasDe {
  const opcoes = store.getConfigAtendimento().roteiros.flatMap((roteiro) => roteiro.opcoes)
  const ditas = opcoes.flatMap(({ acao }) =>
    acao.tipo === 'consultar' && acao.ferramenta === ferramenta && emMinusculas(acao.alvo) === nome
      ? [oQueElaDiz(acao)]
      : [],
  )
  const [coluna, outra] = new Set(ditas.flatMap((dita) => (dita.de === 'pessoa' ? [dita.coluna] : [])))
  if (coluna && !outra) return { de: 'pessoa', coluna }
  return { de: ditas.length > 0 && ditas.every(({ de }) => de === 'todos') ? 'todos' : 'a-dizer' }
}

/** A que não procura por nada do cliente já era uma lista de preços antes de o aplicativo perguntar. */
const oQueElaDiz = (acao: ConsultaDaOpcao): LinhasDe =>
  lerLinhasDe(registroDe(acao).linhasDe ?? { de: usaDadoDoCliente(acao) ? 'a-dizer' : 'todos' })
