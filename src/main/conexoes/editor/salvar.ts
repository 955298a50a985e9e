import { apara } from '#main/base/texto'
import { ehUmDe, emMinusculas, type Linha, obrelasLiberadas } from '#main/conexoes/registro/campos'
import {
  type EntradaDeConexao,
  NOME_DE_CONEXAO,
  TIPOS_DE_CONEXAO,
  type TipoDeConexao,
} from '#shared/conexoes'
import { CAMPOS_DO_TIPO, type LinhaCom } from './campos-do-tipo'
import { type ArquivoDoEditor, acharLinha, editarArquivo, listaDoTipo } from './linhas'

/** O que cada tipo de conexão grava do seu jeito, em `CAMPOS_DO_TIPO`. */
type CampoDoTipo = 'tipo' | 'modo' | 'sqlLivre' | 'segredo' | TipoDeConexao

/**
 * A frase da recusa, ou `null`. A linha não passa pelas regras do catálogo: a que ele rejeitar
 * fica salva, e a lista mostra o problema dela.
 */
export function salvarConexaoDoGestor(entrada: Linha): string | null {
  const { tipo } = entrada
  if (!ehUmDe(TIPOS_DE_CONEXAO, tipo)) return `Não conheço o tipo de conexão "${apara(tipo)}".`
  const nome = emMinusculas(entrada.nome)
  if (!NOME_DE_CONEXAO.test(nome)) {
    return 'O nome precisa começar com letra e usar só letras minúsculas, números e _ (3 a 40 caracteres). É por ele que a Obrela chama a conexão.'
  }
  if (!apara(entrada.descricao)) {
    return 'Escreva o que esta conexão responde: é esse texto que a Obrela lê para saber quando usá-la.'
  }
  const erro = editarArquivo((arquivo) => porNoArquivo(arquivo, tipo, nome, entrada))
  if (!erro)
    console.log(`[conexoes] conexão ${apara(entrada.id) ? 'alterada' : 'cadastrada'}: ${tipo} "${nome}"`)
  return erro
}

function porNoArquivo(
  arquivo: ArquivoDoEditor,
  tipo: TipoDeConexao,
  nome: string,
  entrada: Linha,
): string | null {
  const editada = acharLinha(arquivo, entrada.id)
  if (apara(entrada.id) && !editada) {
    return 'Essa conexão não está mais no cadastro (ela pode ter sido removida em outra janela). Feche e abra a tela para ver a lista atual.'
  }
  if (editada && editada.tipo !== tipo) {
    return `Esta conexão está cadastrada como ${editada.tipo}. Para mudar o tipo, remova e cadastre de novo.`
  }
  const linha = editada?.linha ?? {}
  const outras = [...arquivo.conexoes, ...arquivo.endpoints].filter((outra) => outra !== linha)
  if (outras.some((outra) => emMinusculas(outra.nome) === nome)) {
    return `Já existe uma conexão chamada "${nome}". Use outro nome — é por ele que a Obrela escolhe.`
  }
  const campos = CAMPOS_DO_TIPO[tipo](entrada, linha)
  if (!campos.ok) return campos.problema

  const daTela: LinhaCom<EntradaDeConexao, CampoDoTipo> = {
    id: editada?.idProprio ?? `${tipo}:${nome}`,
    nome,
    descricao: apara(entrada.descricao),
    obrelas: obrelasLiberadas(entrada.obrelas),
    somenteGestor: entrada.somenteGestor === true,
    ...campos.valor,
  }
  // Por cima da linha: o que a tela não edita (consultas, tetos, autoria) continua lá.
  Object.assign(linha, daTela)
  if (!editada) listaDoTipo(arquivo, tipo).push(linha)
  return null
}
