import { writeFileSync } from 'node:fs'
import { caminhoDoRegistro } from '#main/conexoes/registro/arquivo'
import type { Linha } from '#main/conexoes/registro/campos'
import { recarregarIntegracoes } from '#main/conexoes/registro/catalogo'

/** Grava o arquivo de conexões de verdade, como quem o edita à mão; um texto vai como está. */
export function comConexoes(raiz: Linha | string): void {
  if (!process.env.XDG_CONFIG_HOME) throw new Error('O teste ainda não tem a sua pasta de dados.')
  writeFileSync(caminhoDoRegistro(), typeof raiz === 'string' ? raiz : JSON.stringify(raiz))
  recarregarIntegracoes()
}

export const linhaDeBanco = (muda: Linha = {}): Linha => ({
  tipo: 'banco',
  nome: 'loja',
  host: '127.0.0.1',
  base: 'vendas',
  obrelas: ['ziva'],
  ...muda,
})

export const linhaDeConsulta = (muda: Linha = {}): Linha => ({ nome: 'pedidos', sql: 'select 1', ...muda })

export const linhaDePlanilha = (muda: Linha = {}): Linha => ({
  tipo: 'planilha',
  nome: 'precos',
  arquivo: '/srv/empresa/precos.csv',
  obrelas: ['ziva'],
  ...muda,
})

export const linhaDeEndpoint = (muda: Linha = {}): Linha => ({
  nome: 'estoque',
  url: 'https://api.loja.example/estoque',
  obrelas: ['ziva'],
  ...muda,
})
