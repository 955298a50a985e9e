import { listaDe, registroDe } from '#main/base/texto'
import { leituraSegura } from '#main/store/estado/recorte'
import { jaReservou } from '#main/tarefas/horario'
import { listarTarefas } from '#main/tarefas/tarefas'
import type { Tarefa } from '#shared/tarefas'

/** O pacote não sabe o que já rodou hoje aqui: quem restaura de novo receberia tudo outra vez. */
export function comOQueJaRodouAqui(conteudo: Buffer): Buffer {
  const jaRodaram = reservadasHoje()
  const raiz = registroDe(leituraSegura(new TextDecoder().decode(conteudo)))
  const trazidas = listaDe(raiz.tarefas).map(registroDe)
  if (jaRodaram.length === 0 || trazidas.length === 0) return conteudo

  for (const { id, criadaEm, ultima, comecouEm, ultimoDia, penultimoDia } of jaRodaram) {
    const aMesma = trazidas.find((trazida) => trazida.id === id && trazida.criadaEm === criadaEm)
    if (aMesma) Object.assign(aMesma, { ultima, comecouEm, ultimoDia, penultimoDia })
  }
  return Buffer.from(JSON.stringify(raiz, null, 2))
}

/** O arquivo daqui que não abre não impede a restauração: pode ser por causa dele que o gestor restaura. */
function reservadasHoje(): Tarefa[] {
  try {
    return listarTarefas().filter((tarefa) => jaReservou(tarefa, new Date()))
  } catch (erro) {
    console.error('[mudanca] não soube quais tarefas já rodaram hoje:', erro)
    return []
  }
}
