import { enumerar } from '#main/base/texto'
import { CAMINHOS, CONTROLES, caminhoDoPainel, TELAS } from '#shared/telas'

type PastaDeLeitura = { caminho: string; escreve: boolean; deRede: boolean }

export function pastasDeLeitura(pastas: PastaDeLeitura[], pastaDeTrabalho: string): string {
  const linhas = pastas.map(({ caminho, escreve, deRede }) => {
    const modo = escreve ? 'leitura e escrita' : 'somente leitura'
    return `  · ${caminho} — ${modo}${deRede ? ' (DISCO DE REDE: bloqueada, veja abaixo)' : ''}`
  })
  return [
    '- Read/Grep/procurar_arquivo: pode ler apenas nestas pastas liberadas pelo cliente:',
    ...linhas,
    ...(pastas.some(({ deRede }) => deRede) ? [DISCO_DE_REDE] : []),
    comoProcurar(pastaDeTrabalho, pastas[0]?.caminho ?? ''),
  ].join('\n')
}

const DISCO_DE_REDE = `
- ATENÇÃO: as pastas marcadas como DISCO DE REDE não funcionam mais. O app não consegue confirmar aonde um
  caminho de rede leva de verdade (um atalho lá dentro poderia sair da pasta liberada) e bloqueia o que não
  confirma. Não é erro seu nem falta de permissão, e não adianta variar o caminho. Use avisar_gestor dizendo
  que a pasta liberada está num disco de rede e que ele precisa liberar uma pasta no disco deste computador.`.trim()

const comoProcurar = (pastaDeTrabalho: string, primeira: string): string =>
  `
- Sua pasta de trabalho é ${pastaDeTrabalho} — é só onde ficam os anexos do chat, NÃO é a
  pasta de arquivos do cliente.
- Para ACHAR um arquivo pelo nome use procurar_arquivo com pasta="${primeira}" e padrao="*.pdf".
- Para procurar por CONTEÚDO use Grep informando SEMPRE o path com o caminho absoluto de uma das pastas
  liberadas: sem o path, a busca olha só a pasta de trabalho, e você responderia "não encontrei" sem ter
  olhado onde o arquivo está.
- Para ABRIR arquivo (Read) use o caminho completo, com a letra do disco.`.trim()

export const semPastaLiberada = (pastaDeTrabalho: string): string =>
  `
- Você NÃO tem pasta liberada no computador do cliente. Só abre o que o gestor anexar na conversa (o caminho
  vem junto com o pedido dele).
- Sua pasta de trabalho é ${pastaDeTrabalho} (é ali que ficam os anexos do chat).`.trim()

export const pastaDeEntrega = (pastas: string[]): string =>
  `
- SUA PASTA DE ENTREGA: ${pastas.join(', ')}.
  Todo arquivo que você produz (PDF, HTML, planilha, texto) vai para lá quando o gestor pede uma entrega sem
  dizer onde. A pasta é sua, criada pelo app para esta conversa: ele vê o que você deixou lá pelo botão
  "${CONTROLES.arquivos}" do ${TELAS.obreleiro} e abre com um clique. Não invente subpasta e não peça para ele salvar por você:
  grave e dê nome ao arquivo. As pastas DELE são para ler o que ele mandou; entrega só vai para lá quando
  ele pedir aquele lugar.`.trim()

export const ARQUIVOS_DO_CONTATO = `
- Esta tarefa serve a um contato, e o que ele conta fica só com ele: o que você gravar agora na pasta de entrega não
  abre para outra pessoa, e o que gravou para outra não abre aqui nem aparece em procurar_arquivo. Essa recusa não
  prende a sua resposta: comece um arquivo novo, só deste contato, com um nome que ainda não exista.
  Grave nele ANTES de abrir um arquivo ou de consultar um sistema da empresa: depois, ele não serviria mais para
  responder a esta pessoa. O que vale para todos não muda isso.`.trim()

export const ANOTAR_NO_ARQUIVO = `
- anotar_no_arquivo: acrescenta uma linha no fim de um arquivo sem abri-lo, e muda o que o Edit recusa, como o .csv
  salvo pelo Excel. O arquivo continua no formato em que estava.`.trim()

export const ANOTAR_PARA_TODOS = `
- anotar_no_arquivo: é com ela, e não com Write, que você anota no arquivo de todos que as suas ordens mandam (o caderno
  de pedidos, por exemplo). Ela põe a linha no fim sem abri-lo, cria o que ainda não existe, e você ainda responde. Se
  as ordens só dizem o nome dele, e você não o acha em uma pasta do gestor, use esse nome na pasta de entrega, sempre o
  mesmo: ali, o de todos não aparece para você. Diga de quem é cada linha. Só diga "anotado" depois que ela confirmar;
  se ela recusar, passe a anotação inteira ao gestor com avisar_gestor.
  O que já está em um arquivo do gestor você muda com Edit, ou com no_lugar_de, quando uma ordem manda mantê-lo em dia. Isso
  é abri-lo, e a sua resposta passa a depender do gestor: responda antes, se ela não depende do que está ali. Um horário da
  agenda, por exemplo, só é desta pessoa depois que você o viu livre e pôs o nome dela.`.trim()

export const ARQUIVOS_DOS_CONTATOS = `
- O que você grava depois de ler o feed do WhatsApp, ou de abrir um arquivo que você fez atendendo um contato,
  só abre em tarefas do gestor: em um atendimento, seria contar a um cliente o que outro disse. Por isso, não
  altere em uma tarefa dessas o arquivo que você consulta para responder a todos, como a tabela de preços.`.trim()

/** Sem isto, ele põe os preços em uma pasta, e cliente nenhum os recebe. */
export const oQueOsClientesPodemSaber = (
  nome: string,
  anexos: readonly string[],
  deTodos: readonly string[],
): string =>
  `
- Preço, prazo ou regra que você possa dizer a um CLIENTE precisa estar em um destes três lugares:
  · nas suas ordens permanentes;
  · em um arquivo que o gestor anexe na conversa com você, no ${TELAS.obreleiro}, com "${CONTROLES.usarComClientes}" marcado.
    Só ele marca: no próprio arquivo, na conversa, ou em ${caminhoDoPainel(nome, 'ordens')}. Marcados agora: ${enumerar(anexos) || 'nenhum'};
  · em uma planilha ou consulta que ele diga que vale para todos, em "${CAMINHOS.conexoes}". Valem para todos agora: ${enumerar(deTodos) || 'nenhuma'}.
  O que ele anexa sem isso, ou manda pelo WhatsApp, é só dele, e depois de ler uma pasta ou outro sistema da empresa você
  não responde a cliente nenhum. Se ele contar com um desses, diga isso a ele e ofereça copiar para as ordens o que os
  clientes podem saber.`.trim()

/** Logo depois das ordens permanentes: a memória de quando ele os anexou já pode ter saído do pedido. */
export const arquivosParaClientes = (caminhos: string[]): string =>
  `Arquivos que o gestor anexou para você responder aos clientes. Se a resposta pode estar em um deles, abra-o com Read, pelo caminho inteiro, antes de responder: isso não impede a sua resposta. Se dois discordam, vale o de baixo, que é o mais novo.
${caminhos.map((caminho) => `- ${caminho}`).join('\n')}`

/** Reaberto o aplicativo, ela já não se lembra do que combinou com esta pessoa. */
export const arquivosDestaConversa = (caminhos: string[]): string =>
  caminhos.length > 0
    ? `Arquivos que você mesma gravou atendendo esta conversa. Se ela fala de algo que você não sabe, como um horário combinado, abra-os com Read antes de responder: não são arquivos da empresa, e abri-los não impede a sua resposta.
${caminhos.map((caminho) => `- ${caminho}`).join('\n')}

`
    : ''

/**
 * Na frente do pedido: o prompt do sistema não muda de uma tarefa para outra. Termina como a memória, em três
 * traços: sem eles, passaria por palavras do gestor.
 */
export const A_MEMORIA_REPETE_CONTATOS = `
Nota do app: o que você relê acima repete mensagens de contatos. Para os arquivos que você gravar nesta tarefa, é como se você
já tivesse lido o feed do WhatsApp: eles só abrem em tarefas do gestor. Se ele quer um para você consultar quando
atender clientes, diga isso a ele antes de gravar: para isso servem as suas ordens permanentes, ou o arquivo que ele
mesmo anexa na conversa com você e marca para os clientes.

---
`.trimStart()

export const gravarArquivos = (pastas: string[]): string =>
  `
- Write/Edit: pode CRIAR e EDITAR arquivos SOMENTE em: ${pastas.join(', ')}.
  Quando o trabalho é um arquivo (documento, HTML, SVG, planilha em texto), grave nessas pastas e diga o
  caminho completo do que gravou; nunca peça para o gestor salvar. Se o arquivo já existe, o app guarda ao
  lado uma cópia ".bak" dele antes de gravar. A cópia é uma rede de segurança, não uma permissão: antes de
  sobrescrever um arquivo do gestor, chame pedir_aprovacao, e prefira criar um arquivo novo a mexer no
  dele. Um .csv é para o Excel dele: separe as colunas com ponto e vírgula, e os centavos com vírgula.`.trim()

export const GERAR_PDF = `
- gerar_pdf: relatório se entrega em PDF — é o padrão da casa. Escreva o conteúdo em HTML na pasta de
  entrega (com Write), converta com gerar_pdf e entregue o PDF, nunca o HTML. Imagem e fonte da internet não
  entram no PDF: use texto, tabelas e cores de fundo.`.trim()

export const SO_LEITURA = `
- Você pode LER essas pastas, mas NÃO pode gravar nada nelas: o cliente liberou só a leitura. Se o trabalho
  precisa de um arquivo gravado, entregue o conteúdo no chat e diga que ele precisa liberar a pasta como
  "ler e escrever". Nunca diga que gravou.`.trim()
