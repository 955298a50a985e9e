import { horaDe } from '#main/base/tempo'
import { apara, listaDe, registroDe } from '#main/base/texto'
import { leituraSegura } from '#main/store/estado/recorte'
import { diaLocal, maisDias } from '#shared/dias'

/** O que já passou pode ter rodado no outro computador, e o cliente teria o mesmo lembrete duas vezes. */
export function semAsQueJaPassaram(conteudo: Buffer, agora = new Date()): Buffer {
  const raiz = registroDe(leituraSegura(new TextDecoder().decode(conteudo)))
  const tarefas = listaDe(raiz.tarefas).map(registroDe)
  if (tarefas.length === 0) return conteudo
  for (const tarefa of tarefas)
    tarefa.diaDispensado = diaLocal(apara(tarefa.hora) <= horaDe(agora) ? agora : maisDias(agora, -1))
  return Buffer.from(JSON.stringify(raiz, null, 2))
}
