import { chaveDoNome, temLetras } from './nomes'
import { type Trecho, trechosDe } from './trechos'

/** O que diz de quem, ou de que tamanho, é tudo o que a página mostra, e não está na linha de nada. */
const IDENTIFICA =
  /^(empresa|filial|loja|titular|conta|agencia( e conta)?|perfil|alun[oa]|estudante|turma|unidade consumidora|instalacao|matricula|imovel|cidade|municipio|vendido por|marca|modelo|cor|tamanho|voltagem|embalagem|moeda|plano)$/
/** Um saldo ou um dia muda sem a página ser de outro. */
const MUDA_SOZINHO = /r\$|\d,\d|%|\d[/:]\d/i

/** Só as que a página diz uma vez: em uma lista, cada item tem a sua. */
export function identidadesDaPagina(): Record<string, string> {
  const ditas = lerIdentidades()
  return Object.fromEntries(
    ditas.filter(([rotulo]) => ditas.filter(([outro]) => outro === rotulo).length === 1),
  )
}

/** O rótulo da que hoje é outra. A que saiu da página não diz nada. */
export function identidadeTrocada(gravadas: Record<string, string> = {}): string | undefined {
  const deHoje = lerIdentidades()
  return Object.keys(gravadas).find((rotulo) => {
    const textos = deHoje.filter(([outro]) => outro === rotulo).map(([, texto]) => chaveDoNome(texto))
    return textos.length > 0 && !textos.includes(chaveDoNome(gravadas[rotulo] ?? ''))
  })
}

function lerIdentidades(): [rotulo: string, texto: string][] {
  const trechos = trechosDe([document.body])
  return trechos.flatMap((trecho, i): [string, string][] => {
    const [, antes = trecho.texto, depois] = /^([^:]{2,30}):\s*(.*)$/.exec(trecho.texto) ?? []
    const rotulo = chaveDoNome(antes)
    const texto = depois || textoAoLado(trecho, trechos[i + 1])
    const serve =
      IDENTIFICA.test(rotulo) && !MUDA_SOZINHO.test(texto) && (temLetras(texto) || /\d{4}/.test(texto))
    return serve ? [[rotulo, texto]] : []
  })
}

/** O título de uma coluna não é o rótulo da seguinte. */
function textoAoLado({ dono }: Trecho, seguinte: Trecho | undefined): string {
  const [pai, vizinho] = [dono.parentElement, seguinte?.dono]
  const emPar = dono.matches('dt')
    ? vizinho?.matches('dd')
    : pai?.childElementCount === 2 && !vizinho?.matches('th')
  return seguinte && emPar && vizinho?.parentElement === pai ? seguinte.texto : ''
}
