import { horaDe } from '#main/base/tempo'
import { apara, listaDe, registroDe } from '#main/base/texto'
import { leituraSegura } from '#main/store/estado/recorte'
import { diaLocal } from '#shared/dias'

/** A de hoje pode já ter rodado no outro computador, e o cliente teria o mesmo lembrete duas vezes. */
export function semAsQueJaPassaram(conteudo: Buffer, agora = new Date()): Buffer {
  const raiz = registroDe(leituraSegura(new TextDecoder().decode(conteudo)))
  const passaram = listaDe(raiz.tarefas)
    .map(registroDe)
    .filter(({ hora }) => apara(hora) <= horaDe(agora))
  if (passaram.length === 0) return conteudo
  for (const tarefa of passaram) tarefa.diaDispensado = diaLocal(agora)
  return Buffer.from(JSON.stringify(raiz, null, 2))
}
