/** Em minúsculas e sem ponto final: quem chama põe a recusa dentro de uma frase sua. */

export const VAZIO = 'o SQL está vazio'
export const INVISIVEL = 'o SQL tem caractere invisível ou de controle (apague e escreva de novo)'
export const COMENTARIO = 'o SQL não pode ter comentário (--, # ou /* */)'
export const DOIS_COMANDOS = 'o SQL tem mais de um comando (";" no meio) — cadastre uma consulta por vez'
export const ASPAS_AMBIGUAS = `o SQL usa aspas que eu não consigo conferir ($$, U& ou \\') — escreva o texto entre aspas simples, com '' no lugar de cada aspa`

export const longoDemais = (teto: number): string => `o SQL passa de ${teto} caracteres`

export const palavraProibida = (palavra: string): string =>
  `o SQL usa "${palavra}", que eu não executo em nenhuma hipótese (muda o desenho do banco, mexe em permissão, lê arquivo do servidor ou executa texto como código)`

export const funcaoProibida = (nome: string): string =>
  `o SQL chama "${nome}()", que não está na minha lista de funções permitidas. Eu só executo função de consulta comum (contar, somar, cortar texto, formatar data) — função fora dessa lista pode escrever no banco, ler arquivo do servidor ou travar tudo, mesmo dentro de um SELECT. Reescreva a consulta sem ela`

export const parenteseDepoisDe = (nome: string): string =>
  `o SQL tem um parêntese depois de "${nome}", e eu não sei distinguir isso de uma função fora da minha lista. Escreva de outro jeito: a conta entre parênteses antes do nome, como (1 + taxa) * preco, e cast(valor as numeric(10,2)) no lugar de ::numeric(10,2)`

export const funcaoNoFrom = (nome: string): string =>
  `o SQL usa a função "${nome}" no lugar de uma tabela — depois de FROM e de JOIN eu só aceito tabela ou subconsulta`

export const outroComando = (palavra: string): string =>
  `o SQL tem mais de um comando ("${palavra}" começa outro, mesmo sem ";") — cadastre uma consulta por vez`

export const leituraQueEscreve = (palavra: string): string =>
  `o SQL começa como consulta mas usa "${palavra}", que escreve. Consulta de leitura não pode mudar dado nenhum — separe em duas consultas se for isso mesmo`

export const semWhere = (comando: string): string =>
  `o ${comando.toUpperCase()} não tem WHERE — isso alcançaria a tabela inteira`

export const comecoDesconhecido = (palavra: string): string =>
  `o SQL começa com "${palavra || '(nada reconhecível)'}" — eu só aceito consulta (SELECT, WITH) e, quando o gestor libera escrita, INSERT, UPDATE e DELETE`
