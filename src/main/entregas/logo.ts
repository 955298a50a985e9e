import { gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { apara } from '#main/base/texto'
import { arquivoDoCliente } from '#main/conta/conta'

/** Uma cópia, já como o endereço que as artes levam: ele esvazia Downloads, e o original some. */
const arquivo = (): string => arquivoDoCliente('logo.json')

/** Vazia, tira o que havia. Se o disco não deixa, lança, e o de antes continua. */
export function guardarLogo(imagem: string): void {
  const gravado = gravarArquivo(arquivo(), imagem)
  if (!gravado.ok) throw new Error('não guardei o logo', { cause: gravado.erro })
}

/** Vazio se não há nenhum. */
export function logoDaEmpresa(): string {
  const lido = lerArquivo(arquivo())
  return lido.estado === 'lido' ? apara(lido.valor) : ''
}
