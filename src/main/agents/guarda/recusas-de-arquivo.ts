import { COMO_ELA_LE } from '#shared/formatos-fechados'
import { CAMINHOS, CONTROLES, TELAS } from '#shared/telas'

/** O que a Obrela lê quando a guarda nega um arquivo: o que não foi feito, por quê, e o próximo passo. */

export const planilhaCadastrada = (nome: string): string =>
  `Não abri esse arquivo pela leitura comum: ele é a planilha cadastrada "${nome}". Use ler_planilha("${nome}") — é o caminho certo e é melhor para você: vem em tabela, com o teto de linhas e só com as colunas que o gestor escolheu deixar visíveis (ele esconde coisas como custo e CPF de propósito). Abrir o arquivo cru passaria por cima dessa escolha dele.`

export const formatoQueElaNaoAbre = (arquivo: string): string =>
  `Não abri ${arquivo}: eu só leio texto, PDF e imagem, e tentar de novo não muda isso. Não invente o que há nele. Se o gestor quer que eu o leia, ${COMO_ELA_LE}`

export const buscaComPlanilha = (pasta: string, nome: string): string =>
  `Não procurei em ${pasta}: ali dentro está a planilha cadastrada "${nome}", e a busca mostraria as colunas que o gestor escolheu esconder. Para essa planilha, use ler_planilha("${nome}"). Para os outros arquivos, chame a ferramenta de novo com o caminho de um arquivo ou de uma subpasta em que ela não está.`

export const buscaComProibida = (pasta: string): string =>
  `Não procurei em ${pasta}: ali dentro há uma pasta de programa ou de navegador que nenhuma Obrela abre, e a busca entraria nela. Chame a ferramenta de novo com o caminho de um arquivo ou da subpasta de trabalho em que você quer procurar.`

export const gravacaoEmPlanilha = (arquivo: string, nome: string): string =>
  `Não gravei em ${arquivo}: ele é a planilha cadastrada "${nome}", que as Obrelas só consultam. Grave o seu trabalho em outro arquivo e, se a planilha precisa mudar, use avisar_gestor dizendo o que mudar.`

export const semCadastroDeConexoes = (arquivo: string): string =>
  `Não usei ${arquivo}: não consegui ler o cadastro de conexões da empresa, e sem ele não sei se esse arquivo tem colunas que o gestor escolheu esconder. Não tente variações do caminho. Siga com o que dá para fazer sem ele e use avisar_gestor pedindo que ele abra "${CAMINHOS.conexoes}", onde aparece o problema do cadastro.`

export const recebidoDeOutraConversa = (arquivo: string): string =>
  `Não abri ${arquivo}: dos arquivos que chegam pelo WhatsApp, nesta tarefa eu só abro os que vieram desta mesma conversa, um por vez e pelo caminho completo. Não diga o que ele contém e não tente outro caminho. Se falta um arquivo desta pessoa, peça que ela envie de novo aqui.`

export const anexoDeOutraTarefa = (arquivo: string): string =>
  `Não abri ${arquivo}: dos arquivos que o gestor anexa no app, nesta tarefa eu só abro os que ele entregou a mim, um por vez e pelo caminho completo. Não diga o que ele contém e não tente outro caminho. Se a tarefa depende dele, use avisar_gestor dizendo qual arquivo falta.`

export const anexoSoDoGestor = (arquivo: string): string =>
  `Não abri ${arquivo}: o gestor anexou esse arquivo só para ele e você, e atendendo um cliente eu só abro os que ele marcou para os clientes, pelo caminho completo. Não diga o que ele contém e não tente outro caminho. Se a resposta está ali, diga à pessoa que a equipe vai responder e passe a pergunta ao gestor com pedir_aprovacao, dizendo também que, se qualquer cliente pode ouvir o que está nele, ele pode marcar "${CONTROLES.usarComClientes}" nesse arquivo, em "${TELAS.equipe}", ao lado das suas ordens permanentes.`

export const respostaDeOutraTarefa = (arquivo: string): string =>
  `Não abri ${arquivo}: é a resposta que uma ferramenta deu em outra tarefa, e só aquela tarefa a lê. Não tente outro caminho. Se você precisa desse conteúdo, chame a ferramenta você mesma.`

export const documentosUmPorVez = (arquivo: string): string =>
  `Não abri ${arquivo}: os documentos que o gestor mandou pelo WhatsApp abrem UM por vez, pelo caminho que abrir_o_que_ele_mandou devolve — nunca a pasta inteira, nem por busca.`

export const documentoSoComOGestor = (arquivo: string): string =>
  `Não abri ${arquivo}: é um documento que o GESTOR mandou pelo WhatsApp, e ele só abre numa tarefa com ele (no ${TELAS.obreleiro} ou na conversa dele). Não diga o que ele contém e não tente outro caminho.`

export const documentoDeOutra = (arquivo: string, quem: string): string =>
  `Não abri ${arquivo}: esse documento o gestor mandou pelo WhatsApp para ${quem}, não para você — quem tem esse documento é ${quem}. Diga isso a ele (se ele quiser, ele pede a ${quem}). Não invente o conteúdo, e não peça que ele mande de novo: ele não se perdeu.`

export const documentoVencido = (arquivo: string): string =>
  `Não abri ${arquivo}: esse documento o gestor te mandou pelo WhatsApp, mas já passou dos dias da sua memória — não está mais com você. Não invente o conteúdo; diga isso a ele, e que, se ainda precisar, ele pode mandar de novo.`

export const documentoSemConferir = (arquivo: string): string =>
  `Não abri ${arquivo}: não consegui conferir agora se esse documento que o gestor mandou pelo WhatsApp está com você. Não invente o conteúdo; diga isso a ele.`

export const foraDestaConversa = (arquivo: string): string =>
  `Não abri ${arquivo}: não há ali nada que sirva a esta conversa (o que se anota atendendo um contato fica só com ele). Não diga se esse arquivo existe nem chute nomes: procure com procurar_arquivo. Para anotar no arquivo que as suas ordens mandam, use anotar_no_arquivo, que não precisa abri-lo; para guardar algo só desta conversa, grave um arquivo novo. Se é uma pasta, aponte um arquivo dela.`

export const gravacaoForaDestaConversa = (arquivo: string): string =>
  `Não gravei em ${arquivo}: esse arquivo não é desta conversa, e quem escreve para a empresa não muda o que serve a outros. Deixe-o como está e grave em um arquivo novo, com outro nome.`

export const deixariaDeAbrir = (arquivo: string, motivo: string): string =>
  `Não gravei em ${arquivo}: nesta tarefa você já abriu ${motivo}, e com isso ele nunca mais abriria quando você atende esta pessoa. Deixe-o como está e conte ao gestor, com avisar_gestor, o que faltou anotar. Da próxima vez, grave nele antes.`

export const mudancaSemVerOTodo = (arquivo: string): string =>
  `Não mudei ${arquivo}: atendendo alguém de fora, um arquivo de planilha muda por anotar_no_arquivo, com o trecho que sai em no_lugar_de. Chame-a com o mesmo trecho.`

export const formatoQueElaNaoFaz = (arquivo: string): string =>
  `Não gravei em ${arquivo}: eu só escrevo texto, e um texto com esse nome não é um documento de verdade. Grave em .txt, .csv ou .html, ou faça um PDF com gerar_pdf.`

export const pastaQueSumiu = (arquivo: string): string =>
  `Não gravei em ${arquivo}: a pasta que o gestor liberou não está mais lá. Ele pode ter trocado o nome dela ou a levado para outro lugar, e uma nova com o nome antigo ele não acharia. Use avisar_gestor dizendo qual é a pasta e que ele precisa liberá-la de novo, em "${TELAS.equipe}". Até lá, grave na sua pasta de entrega.`

export const SEM_CAMINHO =
  'Não consegui identificar em qual arquivo você quer gravar, então não gravei nada. Chame a ferramenta de novo informando o caminho completo do arquivo (com a letra do disco).'

export const CONTA_FECHADA =
  'Não gravei: o Talvim precisa reiniciar, e até lá nenhum arquivo muda. Diga isso ao gestor e não tente de novo.'

export const maisDeUmArquivo = (arquivos: string[]): string =>
  `Não gravei: a chamada trouxe mais de um arquivo (${arquivos.join(', ')}). Chame a ferramenta uma vez por arquivo, com o caminho completo de um só.`

export const semRegistroDeOrigem = (arquivo: string): string =>
  `Não gravei em ${arquivo}: não consegui registrar de onde vem o conteúdo deste arquivo, e sem esse registro ele sairia depois como se não tivesse dado da empresa. Avise o gestor com avisar_gestor e não tente gravar de novo nesta tarefa.`
