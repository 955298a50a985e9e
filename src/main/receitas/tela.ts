import type { Atendentes } from '#shared/canais'
import { PASSO } from './formas'
import { passosLegiveis } from './legiveis'
import { amarrarCredencial, apagarReceita, listarReceitas, salvarReceita } from './receitas'

export const canaisDasReceitas = {
  'receitas:listar': listarReceitas,
  'receitas:salvar': (entrada) => salvarReceita(entrada),
  'receitas:apagar': apagarReceita,
  'receitas:credencial': amarrarCredencial,
  'receitas:passosLegiveis': (passos) => passosLegiveis(passos.map((passo) => PASSO.parse(passo))),
} satisfies Atendentes
