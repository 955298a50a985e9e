import { type FocusEvent, memo, useContext, useState } from 'react'
import { aindaEspera, deOndeVeio } from '#shared/decisoes'
import { formatoFechado } from '#shared/formatos-fechados'
import {
  type AConferir,
  type ArquivoEntregue,
  type Autor,
  type HillMessage,
  textoNaTela,
} from '#shared/mensagens'
import { CONTROLES } from '#shared/telas'
import { formatarQuandoComAno, hora, horaComSegundos, quandoCurto } from '../formatos/tempo'
import { avisarFalha } from '../pecas/avisos'
import { UsarComClientes, usarComClientes } from '../pecas/UsarComClientes'
import { iconeDoArquivo } from './arquivos'
import { type AcoesDoCartao, CartaoDaDecisao, useVigiado } from './CartaoDaDecisao'
import { nomeDoAutor } from './contato'
import { NoTab } from './no-tab'
import { PrazoDosContatos } from './PrazoDosContatos'
import { ParaClientes } from './para-clientes'
import { Texto } from './Texto'
import './mensagem.css'

/** O que se faz com uma mensagem. Assumir e devolver só existem no feed ao vivo; os arquivos, fora dele. */
export type Acoes = AcoesDoCartao & {
  favoritar: (id: string) => void
  fixar: (id: string) => void
  apagar: (mensagem: HillMessage) => void
  assumir?: (de: Autor) => void
  devolver?: (chatId: string) => void
}

const COMO_FICOU: Record<AConferir | 'na-hora' | 'de-ninguem', string> = {
  'na-hora': 'Sem resposta na hora.',
  'em-parte': 'Resposta em parte.',
  'sem-confirmacao': 'Resposta sem confirmação.',
  'de-ninguem': 'Sem resposta.',
}

type Props = { mensagem: HillMessage; comVoce: boolean; acoes: Acoes }

export const Mensagem = memo(function Mensagem({
  mensagem,
  comMarcas,
  jaExplicada,
  comVoce,
  acoes,
}: Props & { comMarcas: boolean; jaExplicada: boolean }) {
  const {
    id,
    channelId,
    from,
    text,
    createdAt,
    escritaEm = createdAt,
    via,
    arquivo: recebido,
    anexos,
    arquivos,
    naAgenda,
    decisao,
    porCausaDe,
    pede,
    semResposta,
    aConferir = 'de-ninguem',
    respondida,
    comHumano,
    favorite,
    pinned,
  } = mensagem
  const [comPonteiro, setComPonteiro] = useState(false)
  const [comFoco, setComFoco] = useState(false)
  const espera = aindaEspera(decisao)
  const saiu = ({ currentTarget, relatedTarget }: FocusEvent) =>
    setComFoco(currentTarget.contains(relatedTarget))

  return (
    <li
      className={`mensagem ${from.kind === 'gestor' ? 'minha' : ''} ${espera ? 'com-decisao' : ''}`}
      data-mensagem={id}
      tabIndex={-1}
      onPointerEnter={() => setComPonteiro(true)}
      onPointerLeave={() => setComPonteiro(false)}
      onFocus={() => setComFoco(true)}
      onBlur={saiu}
    >
      <div className="mensagem-balao">
        {!espera && (
          <header>
            {nomeDoAutor(from)}
            {favorite && ' ⭐'}
            {pinned && ' 📌'}
            {comVoce && <span title="As Obrelas não recebem as mensagens deste contato"> 🙋 com você</span>}
          </header>
        )}
        <NoTab value={comFoco}>
          {decisao ? (
            <CartaoDaDecisao mensagem={mensagem} decisao={decisao} acoes={acoes} />
          ) : (
            <div className="mensagem-texto">
              {comMarcas && from.kind === 'ant' ? <Texto texto={text} /> : textoNaTela(mensagem)}
            </div>
          )}
          {porCausaDe && <p>{deOndeVeio(mensagem)}</p>}
          {pede === 'conversa' && <SoVoceResponde id={id} acoes={acoes} />}
          {naAgenda && (
            <div className="mensagem-agenda">
              <Texto texto={naAgenda.join('\n\n')} />
            </div>
          )}
          {anexos && <AnexosDele obrela={channelId} anexos={anexos} />}
          {arquivos?.map((arquivo) => (
            <Arquivo
              key={arquivo.caminho}
              arquivo={arquivo}
              abrir={() => acoes.abrirArquivo?.(arquivo.caminho)}
            />
          ))}
        </NoTab>
        {semResposta && (
          <p className="sem-resposta" title={jaExplicada ? semResposta : undefined}>
            <strong>{COMO_FICOU[respondida ? 'na-hora' : aConferir]}</strong> {!jaExplicada && semResposta}
          </p>
        )}
        {comHumano && !comVoce && (
          <p className="sem-resposta">
            A conversa estava com você, e as Obrelas não receberam esta mensagem.
          </p>
        )}
        {comMarcas && <PrazoDosContatos mensagem={mensagem} />}
        <footer>
          <time dateTime={escritaEm} title={formatarQuandoComAno(escritaEm)}>
            {escritaEm === createdAt ? horaComSegundos(createdAt) : `escrita ${quandoCurto(escritaEm)}`}
          </time>
          {escritaEm !== createdAt && <span> · só chegou às {hora(createdAt)}</span>}
          {recebido && <span> · veja o arquivo no celular da empresa</span>}
          {via?.canal === 'whatsapp' && (
            <span title="Esta mensagem foi pela conversa de vocês no WhatsApp"> · pelo WhatsApp</span>
          )}
          <QuemAtende de={from} comVoce={comVoce} acoes={acoes} tabIndex={comFoco ? 0 : -1} />
        </footer>
        {(comPonteiro || comFoco) && <AcoesDaMensagem mensagem={mensagem} acoes={acoes} />}
      </div>
    </li>
  )
})

const SoVoceResponde = ({ id, acoes }: { id: string; acoes: Acoes }) => (
  <p ref={useVigiado<HTMLParagraphElement>(id, acoes)}>Isto só você responde, aqui na conversa.</p>
)

/** Quem não marcou ao anexar marca onde está o arquivo. */
function AnexosDele({ obrela, anexos }: { obrela: string; anexos: readonly string[] }) {
  const paraClientes = useContext(ParaClientes)
  const tabIndex = useContext(NoTab) ? 0 : -1
  const legiveis = anexos.filter((anexo) => !formatoFechado(anexo))
  const soNome = anexos.length > 1
  if (!paraClientes || legiveis.length === 0) return null
  return (
    <div className="mensagem-anexos">
      {soNome && <span aria-hidden="true">{CONTROLES.usarComClientes}:</span>}
      {legiveis.map((anexo) => (
        <UsarComClientes
          key={anexo}
          anexo={anexo}
          soNome={soNome}
          ligado={paraClientes.includes(anexo)}
          mudar={(ligado) => usarComClientes(obrela, anexo, ligado)}
          tabIndex={tabIndex}
        />
      ))}
    </div>
  )
}

type PropsDoArquivo = { arquivo: ArquivoEntregue; abrir: () => void }

function Arquivo({ arquivo, abrir }: PropsDoArquivo) {
  const { nome, operacao } = arquivo
  return (
    <button
      type="button"
      className="mensagem-arquivo"
      tabIndex={useContext(NoTab) ? 0 : -1}
      title={`Abrir ${nome}`}
      onClick={abrir}
    >
      <span aria-hidden="true">{iconeDoArquivo(nome)}</span>
      <span>{nome}</span>
      {operacao === 'atualizado' && (
        <small title="Já existia um arquivo com este nome; a versão anterior ficou salva ao lado, com final .bak">
          atualizado
        </small>
      )}
    </button>
  )
}

type PropsDeQuemAtende = Pick<Props, 'comVoce' | 'acoes'> & { de: Autor; tabIndex: number }

/** Sempre à vista: é o que os textos do feed mandam apertar. */
function QuemAtende({ de, comVoce, acoes: { assumir, devolver }, tabIndex }: PropsDeQuemAtende) {
  if (de.kind !== 'sistema' || !de.id.includes('@') || !assumir || !devolver) return null
  const [rotulo, dica, fazer] = comVoce
    ? [`↩️ ${CONTROLES.devolver}`, DEVOLVER, () => devolver(de.id)]
    : [`🙋 ${CONTROLES.assumir}`, ASSUMIR, () => assumir(de)]
  return (
    <>
      {' · '}
      <button
        type="button"
        className="link"
        title={dica}
        aria-label={dica}
        tabIndex={tabIndex}
        onClick={fazer}
      >
        {rotulo}
      </button>
    </>
  )
}

const ASSUMIR = 'Assumir esta conversa — as Obrelas param de receber as mensagens deste contato'
const DEVOLVER = 'Devolver esta conversa às Obrelas'

function AcoesDaMensagem({ mensagem, acoes }: Omit<Props, 'comVoce'>) {
  const { id, favorite, pinned } = mensagem
  return (
    <div className="mensagem-acoes">
      <Copiar texto={textoNaTela(mensagem)} />
      <Acao
        sinal={favorite ? '★' : '☆'}
        dica="Favoritar"
        ligada={!!favorite}
        fazer={() => acoes.favoritar(id)}
      />
      <Acao sinal="📌" dica="Fixar" ligada={!!pinned} fazer={() => acoes.fixar(id)} />
      <Acao sinal="🗑️" dica="Apagar" fazer={() => acoes.apagar(mensagem)} />
    </div>
  )
}

function Copiar({ texto }: { texto: string }) {
  const [copiado, setCopiado] = useState(false)
  const copiar = () =>
    navigator.clipboard
      .writeText(texto)
      .then(() => setCopiado(true), avisarFalha('Não consegui copiar. Selecione o texto e use Ctrl+C.'))
  return <Acao sinal={copiado ? '✓' : '📋'} dica="Copiar" fazer={copiar} />
}

type PropsDaAcao = { sinal: string; dica: string; ligada?: boolean; fazer: () => void }

function Acao({ sinal, dica, ligada, fazer }: PropsDaAcao) {
  return (
    <button type="button" title={dica} aria-label={dica} aria-pressed={ligada} onClick={fazer}>
      {sinal}
    </button>
  )
}
