import { apara, ehRegistro, listaDe, registroDe } from '#main/base/texto'
import { caminhoProibido } from '#main/caminhos/pastas-protegidas'
import { hostServe, portaServe } from '#main/conexoes/registro/banco'
import {
  aceito,
  ehUmDe,
  emMinusculas,
  grafiaDe,
  type Interpretado,
  type Linha,
  lerLinhasDe,
  rejeitado,
} from '#main/conexoes/registro/campos'
import { ehPlanilha, SO_ABRO_PLANILHA } from '#main/conexoes/registro/planilha'
import { temSegredo } from '#main/conexoes/registro/segredos'
import {
  type CredencialDaApi,
  type DadosDaPlanilha,
  type DadosDoBanco,
  type EntradaDeConexao,
  METODOS_DE_API,
  NOME_DE_PARAMETRO,
  type TipoDeConexao,
} from '#shared/conexoes'
import { enderecoNaTela, parametroNaTela } from './na-tela'

/** Uma linha com todos os campos da tela, fora os que o arquivo guarda de outro jeito: um novo não compila sem lugar. */
export type LinhaCom<Dados, DeOutroJeito extends keyof Dados = never> = Linha &
  Record<Exclude<keyof Dados, DeOutroJeito>, unknown>

/** O que a entrada muda na linha gravada. Um campo `undefined` sai do arquivo. */
type Campos = (entrada: Linha, gravada: Linha) => Interpretado<Linha>

export const CAMPOS_DO_TIPO: Record<TipoDeConexao, Campos> = {
  banco: camposDoBanco,
  planilha: camposDaPlanilha,
  api: camposDaApi,
}

function camposDoBanco(entrada: Linha, gravada: Linha): Interpretado<Linha> {
  const { banco, sqlLivre } = entrada
  if (!ehRegistro(banco)) return rejeitado('Faltaram os dados do banco (host, porta e base).')
  const host = emMinusculas(banco.host)
  if (!hostServe(host))
    return rejeitado(`O host "${apara(banco.host)}" não é um endereço de servidor válido.`)
  const porta = typeof banco.porta === 'number' ? Math.round(banco.porta) : 0
  if (!portaServe(porta)) return rejeitado('A porta precisa ser um número de 1 a 65535.')
  const base = apara(banco.base)
  if (!base) return rejeitado('Informe o nome da base de dados.')
  const usuario = apara(banco.usuario)
  const segredo = segredoEmUso(entrada, gravada)
  if (usuario && !segredo) {
    return rejeitado(
      `Informe a senha do usuário "${usuario}" — sem ela o banco recusa a conexão e a Obrela não tem como saber por quê.`,
    )
  }
  if (segredo && !usuario) return rejeitado('Informe o usuário do banco (a senha sozinha não conecta).')

  return aceito<LinhaCom<DadosDoBanco, 'motor' | 'usuario'>>({
    tipo: 'banco',
    dialeto: banco.motor,
    host,
    porta,
    base,
    escrita: entrada.modo === 'leitura-escrita',
    ...(typeof sqlLivre === 'boolean' && { sqlLivre: sqlLivre || undefined }),
    confiarNoCertificado: banco.confiarNoCertificado === true || undefined,
    credencial: usuario ? { usuario, segredo } : undefined,
  })
}

function camposDaPlanilha(entrada: Linha, gravada: Linha): Interpretado<Linha> {
  const { caminho, aba } = registroDe(entrada.planilha)
  const arquivo = apara(caminho)
  if (!arquivo) return rejeitado('Escolha o arquivo da planilha.')
  const proibido = caminhoProibido(arquivo)
  if (proibido) return rejeitado(`Não posso usar esse arquivo: ${proibido}`)
  if (!ehPlanilha(arquivo)) return rejeitado(`${SO_ABRO_PLANILHA}.`)
  // O que ele disse das linhas de uma tabela não vale para as de outra.
  const mesmaTabela = arquivo === apara(gravada.arquivo) && apara(aba) === apara(gravada.aba)
  return aceito<LinhaCom<DadosDaPlanilha, 'caminho'>>({
    tipo: 'planilha',
    arquivo,
    aba: apara(aba),
    linhasDe: lerLinhasDe(mesmaTabela && gravada.linhasDe),
    escrita: false,
  })
}

function camposDaApi(entrada: Linha, gravada: Linha): Interpretado<Linha> {
  const { api } = entrada
  if (!ehRegistro(api)) return rejeitado('Faltaram os dados da API (endereço e método).')
  const metodo = apara(api.metodo).toUpperCase() || 'GET'
  if (!ehUmDe(METODOS_DE_API, metodo)) return rejeitado(`O método ${metodo} não é aceito.`)
  const escrita = metodo !== 'GET'
  if (escrita && entrada.modo !== 'leitura-escrita') {
    return rejeitado(
      `${metodo} cria ou altera dados no seu sistema. Marque "ler e escrever" (e confirme) se é isso mesmo, ou use GET.`,
    )
  }
  const enviada = apara(api.url)
  if (!/^https:\/\//i.test(enviada)) {
    return rejeitado(
      'O endereço precisa começar com https:// — http:// mandaria a sua credencial em texto claro pela rede.',
    )
  }
  const enviados = listaDe(api.parametros).map(registroDe)
  const torto = enviados.find(({ nome }) => !NOME_DE_PARAMETRO.test(emMinusculas(nome)))
  if (torto) {
    return rejeitado(
      `O parâmetro "${apara(torto.nome) || '(sem nome)'}" precisa usar só letras sem acento, números e _.`,
    )
  }
  const credencial = credencialDaApi(api.credencial, entrada, gravada)
  if (!credencial.ok) return credencial

  const url = enderecoAGravar(enviada, apara(gravada.url))
  const parametros = enviados.map((parametro) => ({
    ...parametroNaTela(parametro),
    grafia: grafiaDe(parametro),
    onde: parametro.onde,
  }))
  return aceito<LinhaCom<NonNullable<EntradaDeConexao['api']>>>({
    url,
    metodo,
    escrita,
    parametros,
    credencial: credencial.valor,
  })
}

/** A tela mostra o endereço sem a consulta: se ele volta igual, o gestor não mexeu, e ela continua. */
function enderecoAGravar(enviado: string, gravado: string): string {
  if (enderecoNaTela(gravado) !== enviado) return enviado
  // O "#" e o usuário tiram a conexão do catálogo, e a tela não os mostra para ele poder apagar.
  return gravado.replace(/#.*/s, '').replace(/(?<=^https:\/\/)[^/?]*@/i, '')
}

function credencialDaApi(enviada: unknown, entrada: Linha, gravada: Linha): Interpretado<Linha | undefined> {
  if (!ehRegistro(enviada) || registroDe(entrada.segredo).acao === 'apagar') return aceito(undefined)
  const segredo = segredoEmUso(entrada, gravada)
  if (!segredo) {
    return rejeitado(
      'Informe a credencial da API (chave, token ou senha). Credencial declarada e vazia faz o sistema responder 401, e a Obrela inventa um motivo para o erro.',
    )
  }
  const { tipo } = enviada
  const usuario = apara(enviada.usuario)
  const nome = apara(enviada.cabecalho)
  if (tipo === 'basic' && !usuario) return rejeitado('A credencial "basic" precisa do usuário.')
  if (tipo === 'cabecalho' && !nome) return rejeitado('Informe o nome do cabeçalho (ex.: X-Api-Key).')
  return aceito<LinhaCom<CredencialDaApi, 'cabecalho'>>({ tipo, usuario, nome, segredo })
}

/** O digitado agora, ou o gravado sem abrir o selo: com o chaveiro trancado, salvar não perde a senha. */
function segredoEmUso(entrada: Linha, gravada: Linha): unknown {
  const { acao, valor } = registroDe(entrada.segredo)
  if (acao === 'apagar') return undefined
  if (acao === 'trocar' && apara(valor)) return apara(valor)
  const { segredo } = registroDe(gravada.credencial)
  return temSegredo(segredo) ? segredo : undefined
}
