import type { Atendentes } from '#shared/canais'
import { executarSalva } from './execucoes'
import { PASSO } from './formas'
import {
  comecarGravacao,
  corrigirReceita,
  escolherQual,
  exigirIguais,
  gravacaoNaTela,
  gravarDeNovo,
  modoDaGravacao,
  nomearLeitura,
  remarcarPasso,
  terminarGravacao,
  testarGravacao,
  tirarPasso,
} from './gravador'
import { passosLegiveis } from './legiveis'
import {
  aceitarUltimaResposta,
  amarrarCredencial,
  apagarReceita,
  listarReceitasNaTela,
  salvarReceita,
} from './receitas'

export const canaisDasReceitas = {
  'receitas:listar': listarReceitasNaTela,
  'receitas:salvar': salvarReceita,
  'receitas:apagar': apagarReceita,
  'receitas:credencial': amarrarCredencial,
  'receitas:passosLegiveis': (passos) => passosLegiveis(passos.map((passo) => PASSO.parse(passo))),
  'receitas:gravar': (endereco, nome) => comecarGravacao(endereco, nome),
  'receitas:corrigir': corrigirReceita,
  'receitas:gravarDeNovo': gravarDeNovo,
  'receitas:gravando': gravacaoNaTela,
  'receitas:modo': modoDaGravacao,
  'receitas:escolherQual': escolherQual,
  'receitas:tirarPasso': tirarPasso,
  'receitas:nomearLeitura': nomearLeitura,
  'receitas:remarcar': remarcarPasso,
  'receitas:encerrar': terminarGravacao,
  'receitas:testar': testarGravacao,
  'receitas:exigirNoAlto': exigirIguais,
  'receitas:aceitarResposta': aceitarUltimaResposta,
  'receitas:executar': executarSalva,
} satisfies Atendentes
