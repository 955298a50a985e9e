import type { MemoriaEmpresa } from '#shared/empresa'
import { TELAS } from '#shared/telas'
import { blocoDaEmpresa, limpo } from './empresa'

const MAXIMO_PERGUNTAS = 3

/** O pedido da primeira mensagem de uma Obrela recém-contratada. */
export function promptDeApresentacao(nome: string, ficha: MemoriaEmpresa | null): string {
  const empresa = limpo(ficha?.nome)
  const perguntas = faltandoNaFicha(ficha).map((pergunta) => `"${pergunta}"`)
  return `
Você, ${nome}, acabou de ser contratada${empresa && ` por ${empresa}`}. Esta é a sua PRIMEIRA mensagem para o gestor no chat dele.
Escreva UMA mensagem curta (no máximo 8 linhas), em português do Brasil, nesta ordem:
${blocoDaEmpresa(ficha) ? O_QUE_ENTENDEU : NAO_SABE_NADA}
2. Três ou quatro linhas do que você vai fazer NA PRÁTICA por ele, ligadas ao seu papel e às suas responsabilidades. Use só o que está na sua lista "Seus acessos e ferramentas": se faltar um acesso de que o seu papel obviamente precisa, diga qual é e onde ele libera ("${TELAS.equipe}"), sem prometer que vai fazer.
${perguntas.length > 0 ? `3. Termine com estas perguntas (no máximo ${MAXIMO_PERGUNTAS}, com as suas palavras, uma por linha): ${perguntas.join(' ')}` : SO_O_PRIMEIRO_PEDIDO}
Regras desta mensagem:
- Não prometa nada que você não pode fazer. Você só tem as ferramentas e as pastas da sua lista de acessos: nunca diga que vai responder no WhatsApp, abrir uma pasta ou mandar e-mail se isso não está lá.
- Não invente nenhum dado da empresa (nome, cliente, número, valor, prazo). O que você não sabe, você pergunta.
- Não faça mais de ${MAXIMO_PERGUNTAS} perguntas. Ele acabou de te contratar e não vai preencher formulário.
- Sem emoji e sem texto de propaganda. Fale como funcionária nova se apresentando, não como robô de vendas.
- Não use ferramenta nenhuma nesta tarefa: o texto da sua resposta já é postado no chat do gestor. Chamar avisar_gestor mandaria a mesma mensagem duas vezes.`.trim()
}

function faltandoNaFicha(ficha: MemoriaEmpresa | null): string[] {
  const tem = (textos: string[] = []) => textos.some((texto) => limpo(texto) !== '')
  const perguntas: [respondida: boolean, pergunta: string][] = [
    [
      tem([ficha?.nome ?? '']),
      'como a empresa se chama, do jeito que você quer que eu diga para um cliente?',
    ],
    [tem([ficha?.oQueFaz ?? '']), 'o que a empresa faz, em uma frase?'],
    [tem([ficha?.tomDeVoz ?? '']), 'como você quer que eu fale com cliente — mais direto ou mais formal?'],
    [tem(ficha?.naoQuero), 'tem alguma coisa que eu nunca devo fazer?'],
    [
      tem(ficha?.pessoas.map((pessoa) => pessoa.nome)),
      'quem são as pessoas com quem eu vou falar no dia a dia, e qual o WhatsApp de cada uma?',
    ],
    [tem(ficha?.regras), 'tem alguma regra da empresa que vale para todas as Obrelas?'],
  ]
  return perguntas
    .flatMap(([respondida, pergunta]) => (respondida ? [] : [pergunta]))
    .slice(0, MAXIMO_PERGUNTAS)
}

const O_QUE_ENTENDEU =
  '1. Uma ou duas linhas dizendo o que você entendeu do negócio dele, com as palavras da ficha da empresa que está no seu contexto. Mostre que entendeu — não repita a ficha inteira.'
const NAO_SABE_NADA =
  '1. Uma linha dizendo com franqueza que você ainda não sabe nada sobre a empresa dele e que precisa que ele te conte o básico. Não invente o que a empresa faz.'
const SO_O_PRIMEIRO_PEDIDO = '3. Termine perguntando uma única coisa: o que ele quer que você faça primeiro.'
