import { registroDe } from '#main/base/texto'
import { todasAsLinhas } from '#main/conexoes/registro/arquivo'
import { interpretarBanco } from '#main/conexoes/registro/banco'
import { emMinusculas, type Interpretado, type Linha, linhasDe } from '#main/conexoes/registro/campos'
import { interpretarEndpoint } from '#main/conexoes/registro/endpoint'
import type { QuemUsa } from '#main/conexoes/usos'
import type { ParametroDeConsulta } from '#shared/conexoes'
import {
  autoria,
  cadastrado,
  gravarCadastro,
  portaoDoCadastro,
  type ResultadoDeCadastro,
  recusado,
  registroDeCadastro,
} from './cadastro'
import { type Recusa, recusaDaRegra } from './recusas'

// O que uma Obrela cadastra nasce sem senha, só de leitura e só para o gestor. O resto ele abre na tela.

type PedidoDeConexao = QuemUsa & { nome: string; descricao: string; usuario: string; obrelas: string[] }

type PedidoDeBanco = PedidoDeConexao & {
  dialeto: string
  host: string
  porta?: number | undefined
  base: string
}

type PedidoDeApi = PedidoDeConexao & {
  url: string
  parametros: (ParametroDeConsulta & { onde: string })[]
  autenticacao: 'bearer' | 'basic' | 'cabecalho'
  cabecalho: string
}

const TETO_DE_LINHAS = 24

const SEM_USUARIO: Recusa = {
  motivo: 'cadastro',
  detalhe:
    'falta o usuário do banco. Pergunte ao gestor com que usuário eu devo entrar (o ideal é um usuário só de leitura) — a SENHA você não pede: quem pede é o app',
}

export function criarConexaoDeBanco(pedido: PedidoDeBanco): ResultadoDeCadastro {
  const linha = linhaDoBanco(pedido)
  const lida = interpretarBanco(comoSeTivesseSenha(linha))
  const recusa =
    portaoDoCadastro(pedido) ?? (linha.credencial.usuario ? incluir('conexoes', linha, lida) : SEM_USUARIO)

  const registro = { ...registroDeCadastro('criar-banco', pedido.nome), obrelas: pedido.obrelas }
  const servidor = `${linha.host || '(sem host)'}:${linha.porta ?? '(padrão)'}`
  if (recusa) return recusado({ ...registro, destino: `${servidor}/${linha.base || '(sem base)'}` }, recusa)
  return cadastrado({ ...registro, destino: lida.ok ? lida.valor.banco.publico.destinoVisivel : '' }, true)
}

export function criarConexaoDeApi(pedido: PedidoDeApi): ResultadoDeCadastro {
  const linha = linhaDaApi(pedido)
  const lida = interpretarEndpoint(comoSeTivesseSenha(linha))
  const recusa = portaoDoCadastro(pedido) ?? incluir('endpoints', linha, lida)

  const registro = { ...registroDeCadastro('criar-api', pedido.nome), obrelas: pedido.obrelas }
  if (recusa) return recusado(registro, recusa)
  return cadastrado({ ...registro, destino: lida.ok ? lida.valor.publico.destinoVisivel : '' }, true)
}

function linhaDoBanco(pedido: PedidoDeBanco) {
  const nome = emMinusculas(pedido.nome)
  return {
    id: `banco:${nome}`,
    tipo: 'banco',
    nome,
    descricao: pedido.descricao.trim(),
    dialeto: emMinusculas(pedido.dialeto) || 'postgres',
    host: emMinusculas(pedido.host),
    base: pedido.base.trim(),
    credencial: { usuario: pedido.usuario.trim(), segredo: '' },
    escrita: false,
    sqlLivre: false,
    somenteGestor: true,
    obrelas: pedido.obrelas,
    consultas: [],
    ...autoria(pedido),
    ...(pedido.porta !== undefined && { porta: Math.round(pedido.porta) }),
  }
}

function linhaDaApi(pedido: PedidoDeApi): Linha {
  const { autenticacao: tipo, usuario, cabecalho } = pedido
  const nome = emMinusculas(pedido.nome)
  const doTipo = { bearer: {}, basic: { usuario: usuario.trim() }, cabecalho: { nome: cabecalho.trim() } }
  return {
    id: `api:${nome}`,
    nome,
    descricao: pedido.descricao.trim(),
    metodo: 'GET',
    url: pedido.url.trim(),
    parametros: pedido.parametros.map(({ nome, onde, obrigatorio, descricao }) => ({
      nome: emMinusculas(nome),
      grafia: nome.trim(),
      onde: emMinusculas(onde) || 'consulta',
      obrigatorio,
      descricao: descricao.trim(),
    })),
    somenteGestor: true,
    obrelas: pedido.obrelas,
    ...autoria(pedido),
    credencial: { tipo, ...doTipo[tipo], segredo: '' },
  }
}

/** As regras do arquivo recusam a linha sem senha antes de olhar o resto dela. */
const comoSeTivesseSenha = (linha: Linha): Linha => ({
  ...linha,
  credencial: { ...registroDe(linha.credencial), segredo: 'por-vir' },
})

function incluir(lista: 'conexoes' | 'endpoints', linha: Linha, lida: Interpretado<unknown>): Recusa | null {
  return gravarCadastro((arquivo) => {
    const linhas = linhasDe(todasAsLinhas(arquivo))
    if (linhas.length >= TETO_DE_LINHAS) {
      const detalhe = `este computador já tem ${TETO_DE_LINHAS} conexões cadastradas, que é o máximo`
      return { motivo: 'teto', detalhe }
    }
    if (linhas.some(({ nome }) => emMinusculas(nome) === linha.nome)) return { motivo: 'nome-repetido' }
    if (!lida.ok) return recusaDaRegra(lida.problema)
    arquivo[lista].push(linha)
    return null
  })
}
