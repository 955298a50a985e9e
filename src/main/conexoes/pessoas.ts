import { chaveDeComparacao } from './planilhas/comparacao'
import { DE_TELEFONE, telefonesDa } from './planilhas/telefones'

/** As células de uma linha, na ordem das colunas. */
type Celulas = (string | undefined)[]

const CLIENTE =
  /^(?:n(?:o)?me?[ _](?:d[aeo][ _])?)?(?:client|pacient|inquilin|locatari|condomin|morador|tutor|sacado|titular|hosped|destinatari|comprador|associad|segurad|devedor|customer)[a-z]*(?:[ _]name)?$/
const NOME = /^n(?:o)?me?(?:[ _]|$)/
const DOCUMENTO = /(?:^|[^a-z])(?:cpf|cnpj|cgc)(?:[^a-z]|$)/
/** Quem pergunta pela agenda de amanhã não diz quem é. */
const QUANDO = /^(?:data|dia|hora)(?!.*nasc)/

/**
 * Um celular da família, uma data de nascimento ou o número de um apartamento podem estar na linha de várias pessoas, e
 * quem perguntou é só uma delas. Sem uma coluna que diga de quem é cada linha, não se sabe.
 */
export function saoDeVariasPessoas(colunas: string[], linhas: Celulas[], procurada: string): boolean {
  const nomes = colunas.map(chaveDeComparacao)
  const chave = chaveDeComparacao(procurada)
  const [primeira, ...outras] = linhas
  if (!primeira || QUANDO.test(chave)) return false
  const celulasDe = (linha: Celulas, servem: (nome: string) => boolean) =>
    linha
      .filter((_, coluna) => servem(nomes[coluna] ?? ''))
      .flatMap((celula) => chaveDeComparacao(celula ?? '') || [])
  const documentoDe = (linha: Celulas) =>
    celulasDe(linha, (nome) => DOCUMENTO.test(nome))
      .map((documento) => documento.replace(/\D/g, '').replace(/^0+/, ''))
      .join(' ')
  const nomeDe = (linha: Celulas) =>
    celulasDe(linha, (nome) => CLIENTE.test(nome) || (nome === chave && NOME.test(nome))).join(' ')
  const telefonesDe = (linha: Celulas) =>
    celulasDe(linha, (nome) => DE_TELEFONE.test(nome) || nome.includes('contato')).flatMap(telefonesDa)

  const ehOutra = (linha: Celulas): boolean => {
    const [um, outro] = [documentoDe(primeira), documentoDe(linha)]
    if (um && outro) return um !== outro
    if (!nomeDe(primeira) || !nomeDe(linha)) return false
    if (nomeDe(primeira) !== nomeDe(linha)) return true
    const [dela, daOutra] = [telefonesDe(primeira), telefonesDe(linha)]
    return dela.length > 0 && daOutra.length > 0 && !dela.some((telefone) => daOutra.includes(telefone))
  }
  return outras.some(ehOutra)
}
