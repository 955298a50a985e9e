import { armarFerrolho, type Ferrolho, type Leitura } from '#main/agents/origens/ferrolho'
import { classeDaAusencia, juntarOrigens, leituraDaClasse, maisEstrita } from '#main/agents/origens/origens'
import {
  mesmaConversaDaMarca,
  type OrigemEfetiva,
  origemEfetiva,
  origemSob,
} from '#main/agents/origens/registro-de-origens'
import { type ComServido, chatDaExecucao, conversaDoProprioGestorNa } from '#main/agents/origens/servido'

type ComFerrolho = { ferrolho: Ferrolho }

/** A do arquivo; a de uma pasta soma as do que há nela. */
export async function origemDoLugar(chave: string): Promise<OrigemEfetiva> {
  const abaixo = await origemSob(chave, true)
  const { origem, semMarca } = await origemEfetiva(chave)
  return { origem: abaixo ? juntarOrigens(origem, abaixo, () => false) : origem, semMarca }
}

/** O que ler este lugar, em uma pasta de entrega, arma no ferrolho. */
export function leituraDaEntrega({ origem, semMarca }: OrigemEfetiva, quem: ComServido): Leitura | undefined {
  return leituraDaClasse(origem.classe, {
    ...conversasDa(quem),
    semMarca: semMarca && !maisEstrita(origem.classe, classeDaAusencia()),
    chatDaGravacao: origem.chat,
    mesmaConversa: mesmaConversaDaMarca,
  })
}

/** O que uma Obrela fez carrega a origem do que entrou nele. */
export function armarPelaOrigem(lugar: OrigemEfetiva, execucao: ComServido & ComFerrolho): void {
  const leitura = leituraDaEntrega(lugar, execucao)
  if (leitura) armarFerrolho(execucao.ferrolho, leitura)
}

export async function armarPelaEmpresa(chave: string, execucao: ComServido & ComFerrolho): Promise<void> {
  const { ferrolho } = execucao
  const conversas = conversasDa(execucao)
  armarFerrolho(ferrolho, {
    motivo: 'um arquivo da empresa',
    liberaChat: conversas.conversaDoProprioGestor,
    deSistema: true,
    soArquivoDaEmpresa: true,
    semContato: true,
  })
  // Uma pasta da empresa pode guardar o que uma Obrela fez com dados mais restritos.
  const abaixo = await origemSob(chave)
  const leitura = abaixo && leituraDaClasse(abaixo.classe, conversas)
  if (leitura) armarFerrolho(ferrolho, leitura)
}

const conversasDa = (execucao: ComServido) => ({
  chatDaExecucao: chatDaExecucao(execucao),
  conversaDoProprioGestor: conversaDoProprioGestorNa(execucao),
})
