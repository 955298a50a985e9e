import type { Atendentes } from '#shared/canais'
import { executarSalva, testarRascunho } from './execucoes'
import { PASSO } from './formas'
import {
  comecarGravacao,
  corrigirReceita,
  encerrarGravacao,
  escolherQual,
  gravacaoNaTela,
  modoDaGravacao,
  nomearLeitura,
  remarcarPasso,
  tirarPasso,
} from './gravador'
import { passosLegiveis } from './legiveis'
import { amarrarCredencial, apagarReceita, listarReceitasNaTela, salvarReceita } from './receitas'

export const canaisDasReceitas = {
  'receitas:listar': listarReceitasNaTela,
  'receitas:salvar': salvarReceita,
  'receitas:apagar': apagarReceita,
  'receitas:credencial': amarrarCredencial,
  'receitas:passosLegiveis': (passos) => passosLegiveis(passos.map((passo) => PASSO.parse(passo))),
  'receitas:gravar': comecarGravacao,
  'receitas:corrigir': corrigirReceita,
  'receitas:gravando': gravacaoNaTela,
  'receitas:modo': modoDaGravacao,
  'receitas:escolherQual': escolherQual,
  'receitas:tirarPasso': tirarPasso,
  'receitas:nomearLeitura': nomearLeitura,
  'receitas:remarcar': remarcarPasso,
  'receitas:encerrar': encerrarGravacao,
  'receitas:testar': testarRascunho,
  'receitas:executar': executarSalva,
} satisfies Atendentes
