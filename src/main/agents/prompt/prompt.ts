/*
 * Builds the fixed instruction text one agent runs under. systemPrompt reads the run's facts once,
 * derives from them whether an outside contact is being served and whether that happens through a
 * menu option, and lets those two flags choose among the blocks of text. The helpers return an
 * empty string when they have nothing to say, and the final join drops it.
 */
import { existsSync } from 'node:fs'
import { nomesDeTodos } from '#main/agents/kit/condicoes'
import type { FatosDaExecucao } from '#main/agents/kit/fatos'
import { nomesDasFerramentas } from '#main/agents/kit/ferramentas'
import { contatoServido, escopoDa, lugarDa, poderesDa } from '#main/agents/origens/servido'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { store } from '#main/store/store'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { descreverAcessos } from './acessos'
import { arquivosParaClientes } from './acessos/arquivos'
import { blocoDaEmpresa } from './empresa'
import { blocoDaEmpresaParaOContato } from './empresa-para-o-contato'
import { cadastroDoGestorParaOPrompt, fichaDaEmpresa } from './fichas'
import {
  FICA_COM_CADA_UM,
  IDIOMA_E_TOM,
  LIMITE_SO_TEXTO,
  ondeEstaAResposta,
  oQueElaTemDoDia,
  quemMudaAsOrdens,
  SEM_DESTRUIR,
  SENSIVEIS,
} from './regras'

/**
 * O texto fixo de uma execução, do que menos muda ao que mais muda: o serviço do modelo guarda o começo igual.
 * `leDocumentos` é do modelo desta tentativa.
 */
export function systemPrompt(runtime: AntRuntime, fatos: FatosDaExecucao, leDocumentos: boolean): string {
  const { ant, colonia } = runtime
  const ficha = fichaDaEmpresa(runtime)
  // May be missing; further down that counts as a manager without an authenticator.
  const gestor = cadastroDoGestorParaOPrompt()
  const ferramentas = nomesDasFerramentas(fatos)
  const naOpcao = escopoDa(fatos) !== undefined
  const deFora = contatoServido(fatos) !== undefined
  // As ordens são a configuração dela: a opção do menu responde a um estranho e não as recebe.
  const ordens = naOpcao ? '' : ordensPermanentes(ant)
  // Position is meaning here: ondeEstaAResposta refers to the orders, so it comes right after
  // them. An outside contact who didn't come through the menu gets FICA_COM_CADA_UM and SENSIVEIS;
  // one who did gets only SEM_DESTRUIR.
  const blocos = [
    identidade(ant),
    ant.prompt,
    `Suas responsabilidades: ${ant.skills.join('; ')}.`,
    naOpcao ? blocoDaEmpresaParaOContato(ficha) : blocoDaEmpresa(ficha),
    descreverAcessos({ ant, fatos, ferramentas, gestor, colonia }),
    leDocumentos ? '' : LIMITE_SO_TEXTO,
    ordens,
    ordens && lugarDa(fatos) === 'contato' && ferramentas.has('whatsapp_enviar')
      ? ondeEstaAResposta(nomesDeTodos(fatos.acesso))
      : '',
    deFora && !naOpcao && poderesDa(fatos).usaOQueEleDeu ? paraOsClientes(ant) : '',
    quemMudaAsOrdens({
      porCodigo: fatos.ordemComToken,
      comAutenticador: gestor?.comAutenticador === true,
    }),
    // A opção do menu não recebe nada disso.
    deFora && !naOpcao ? FICA_COM_CADA_UM : '',
    IDIOMA_E_TOM,
    naOpcao ? SEM_DESTRUIR : SENSIVEIS,
    !deFora ? oQueElaTemDoDia(ferramentas.has('whatsapp_ultimas')) : '',
  ]
  // Skipped blocks are empty strings; without the filter each would leave a blank line.
  return blocos.filter(Boolean).join('\n')
}

function identidade(ant: Ant): string {
  const nome = nomeDaObrela(ant)
  const quem = `Você é ${nome}, funcionária digital da empresa (papel: ${ant.papel?.trim() || ant.role}).`
  return nome === ant.name
    ? quem
    : `${quem} ${ant.name} também é você, mas o nome com que você se apresenta é ${nome}.`
}

function paraOsClientes({ id }: Ant): string {
  // Checked again at every build, so a registered file that has since been deleted or moved isn't
  // offered to clients.
  const caminhos = store.anexosParaClientes(id).filter((caminho) => existsSync(caminho))
  return caminhos.length > 0 ? arquivosParaClientes(caminhos) : ''
}

function ordensPermanentes({ instrucoes }: Ant): string {
  const ordens = instrucoes?.trim()
  // Precedence is by position, so the text must keep the order in which it was stored.
  return ordens
    ? `Ordens permanentes do gestor (valem sempre; se duas discordam, vale a de baixo):\n${ordens}`
    : ''
}
