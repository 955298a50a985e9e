import { anotarLeitura, type Ferrolho, type Leitura } from '#main/agents/origens/ferrolho'
import { juntarOrigens } from '#main/agents/origens/origens'
import {
  conversaNaMarca,
  type OrigemEfetiva,
  origemEfetiva,
  origemSob,
} from '#main/agents/origens/registro-de-origens'

/** A do arquivo; a de uma pasta soma as do que há nela. */
export async function origemDoLugar(chave: string): Promise<OrigemEfetiva> {
  const abaixo = await origemSob(chave, true)
  const { origem, semMarca } = await origemEfetiva(chave)
  return { origem: abaixo ? juntarOrigens(origem, abaixo) : origem, semMarca }
}

/** O que é, para esta conversa, um arquivo que uma Obrela fez; ausente quando nada do que entrou nele prende. */
export function leituraDaEntrega({ origem, semMarca }: OrigemEfetiva, chat: string): Leitura | undefined {
  switch (origem.classe) {
    case 'limpo':
      return undefined
    case 'externo':
      return {
        especie:
          chat && origem.chat === conversaNaMarca(chat) ? 'dito-nesta-conversa' : 'arquivo-de-outra-conversa',
        nome: 'um arquivo que eu fiz com conteúdo que veio de fora',
      }
    case 'arquivo-da-empresa':
      return {
        especie: 'arquivo-com-dados',
        nome: semMarca
          ? 'um arquivo da pasta de entrega sem origem registrada (tratado como dado da empresa)'
          : 'um arquivo que eu fiz com dado da empresa',
      }
    case 'sistema-alem-de-arquivo':
      return { especie: 'sistema', nome: 'um arquivo que eu fiz com dado dos sistemas da empresa' }
  }
}

export function anotarEntrega(lugar: OrigemEfetiva, ferrolho: Ferrolho): void {
  const leitura = leituraDaEntrega(lugar, ferrolho.chat)
  if (leitura) anotarLeitura(ferrolho, leitura)
}

export async function anotarArquivoDaEmpresa(chave: string, ferrolho: Ferrolho): Promise<void> {
  anotarLeitura(ferrolho, { especie: 'arquivo-da-empresa', nome: 'um arquivo da empresa' })
  // Uma pasta da empresa pode guardar o que uma Obrela fez com dados mais restritos.
  const origem = await origemSob(chave)
  if (origem) anotarEntrega({ origem, semMarca: false }, ferrolho)
}
