import type { ConexaoNaTela } from '#shared/conexoes'
import { nomear } from '../formatos/nomes'
import { descreverUsos, type UsoNoMenu } from './usos'

type Pergunta = [titulo: string, detalhe: string]

export function perguntaDeRemover({ nome, tipo, consultas }: ConexaoNaTela): Pergunta {
  const oQueSome = [
    'A credencial guardada é apagada e as Obrelas param de consultá-la na hora.',
    consultas.length === 1 && 'A consulta dela vai junto.',
    consultas.length > 1 && `As ${consultas.length} consultas dela vão junto.`,
    'Opção de menu que dependia dela passa a cair para uma pessoa.',
  ]
  const oQueFica =
    tipo === 'planilha' ? 'Isso não altera nada no seu arquivo.' : 'Isso não altera nada no seu sistema.'
  return [`Remover a conexão ${nome}?`, `${oQueSome.filter(Boolean).join(' ')}\n\n${oQueFica}`]
}

export const perguntaDeLiberar = (pasta: string, obrelas: string[]): Pergunta => [
  `Liberar a pasta para ${nomear(obrelas)}?`,
  `${pasta}\n\nFica liberado ler todos os arquivos dela, e não só esta planilha.`,
]

export function perguntaDeApagar(consulta: string, banco: string, usos: UsoNoMenu[]): Pergunta {
  const paragrafos = [
    'As Obrelas param de poder chamá-la na hora.',
    usos.length === 1 &&
      `Atenção: ${descreverUsos(usos)} aponta para ela — aquela opção fica sem o que consultar até você escolher outra.`,
    usos.length > 1 &&
      `Atenção: ${descreverUsos(usos)} apontam para ela — aquelas opções ficam sem o que consultar até você escolher outra.`,
    'Isso não altera nada no seu banco de dados: some a consulta do cadastro, não os dados.',
  ]
  return [`Apagar a consulta ${consulta} do banco ${banco}?`, paragrafos.filter(Boolean).join('\n\n')]
}
