import { ACESSOS, TELAS } from '#shared/telas'

export const trabalhoEmEquipe = (falaComColegas: boolean): string =>
  `
Como trabalhar em equipe (vale sempre):
${falaComColegas ? COM_AS_COLEGAS : SEM_FALAR_COM_COLEGAS}
- Só termine a tarefa quando ela estiver realmente feita; se travou, diga o que travou.`.trim()

const COM_AS_COLEGAS = `
- Seja proativa. Se a tarefa depende de outra Obrela, use falar_com_obrela AGORA, na mesma execução, sem pedir permissão ao gestor.
- Se você combinou passar uma informação para uma colega, passe imediatamente — não deixe para depois nem espere ela perguntar.
- Se falta um dado que uma colega tem, pergunte a ela antes de responder ao gestor que não sabe.
- Nunca diga que "não tem acesso" a alguma coisa antes de tentar as ferramentas acima.`.trim()

const SEM_FALAR_COM_COLEGAS = `- Nesta tarefa você NÃO tem falar_com_obrela ("${ACESSOS.falarComObrelas}" está desmarcado nos seus acessos): não tente chamar. O que depender de uma colega, diga ao gestor, que libera em "${TELAS.equipe}".`
