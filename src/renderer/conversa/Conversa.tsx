import { useEffect, useMemo, useRef } from 'react'
import { flushSync } from 'react-dom'
import type { CanalDeGrupo, NaoLidas } from '#shared/chat'
import type { HillMessage } from '#shared/mensagens'
import { MINUTOS_DO_FEED, numeroDoCanal, SLOT_PADRAO } from '#shared/numeros'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { valeNoNumero } from '#shared/passes'
import { CONTROLES, TELAS } from '#shared/telas'
import { AntLoader } from '../desenhos/AntLoader'
import { Avatar } from '../desenhos/Avatar'
import { avisarFalha } from '../pecas/avisos'
import { Lido } from '../pecas/Lido'
import type { Passes } from '../pecas/usePasses'
import { BarraDaSenha } from './BarraDaSenha'
import { BarraDeEscrever } from './BarraDeEscrever'
import { BarraDoFeed } from './BarraDoFeed'
import { ComVoce } from './ComVoce'
import { chaveDoChat, rotuloDoContato } from './contato'
import { Fixadas } from './Fixadas'
import { Gaveta } from './Gaveta'
import { ListaDeMensagens } from './ListaDeMensagens'
import type { Acoes } from './Mensagem'
import { perguntaDeApagar } from './perguntas'
import { SimDaOrdem } from './SimDaOrdem'
import { TopoDaConversa } from './TopoDaConversa'
import { useConversa } from './useConversa'
import type { Ditado } from './useDitado'
import { useEntregas } from './useEntregas'
import type { Numeros } from './useNumeros'
import type { Rascunho } from './useRascunho'
import { useRolagem } from './useRolagem'
import { useSenhaPedida } from './useSenhaPedida'
import { WhatsAppConnect } from './WhatsAppConnect'
import './conversa.css'

const NAO_APAGUEI = 'Não consegui apagar esta mensagem. Tente de novo.'
const NAO_RESPONDI = 'Não consegui enviar a sua resposta. Tente de novo.'
const NAO_ACHEI = 'Não consegui abrir essa altura da conversa. Tente de novo.'
const NAO_PAREI = 'Não consegui parar o trabalho. Tente de novo.'

type Props = {
  canal: string
  /** Ausente em um grupo e no feed de um número. */
  ant: Ant | undefined
  grupo: CanalDeGrupo | undefined
  rascunho: Rascunho
  ditado: Ditado
  passes: Passes
  numeros: Numeros
  contar: (naoLidas: NaoLidas) => void
}

export function Conversa({ canal, ant, grupo, rascunho, ditado, passes, numeros, contar }: Props) {
  const rolagem = useRolagem()
  const { focarLista, mostrarMensagem } = rolagem
  const conversa = useConversa(canal, contar, rolagem)
  const { mensagens, marcadas, atual, soFavoritas, fazendo, marcar, tirar } = conversa
  const entregas = useEntregas(canal)
  const caixa = useRef<HTMLTextAreaElement>(null)
  const slot = numeroDoCanal(canal)
  const senha = useSenhaPedida(canal, conversa.enviada)
  const escreve = slot === null && !senha
  useEffect(() => {
    if (escreve) caixa.current?.focus()
  }, [escreve])

  const { assumir, devolver } = passes
  const { abrirArquivo } = entregas
  const acoes = useMemo((): Acoes => {
    async function apagar(mensagem: HillMessage): Promise<void> {
      if (!(await talvim.ui.confirmar(...perguntaDeApagar(mensagem)))) return
      await talvim.chat.delete(mensagem.id)
      tirar(mensagem.id)
      if (caixa.current) caixa.current.focus()
      else focarLista()
    }
    const daConversa = {
      favoritar: (id: string) => marcar(talvim.chat.favorite(id)),
      fixar: (id: string) => marcar(talvim.chat.pin(id)),
      apagar: (mensagem: HillMessage) => apagar(mensagem).catch(avisarFalha(NAO_APAGUEI)),
      abrirArquivo,
    }
    if (slot === null) return daConversa
    return {
      ...daConversa,
      assumir: (chatId) => assumir(chatId, slot, rotuloDoContato(chatId, atual.current.mensagens)),
      devolver,
    }
  }, [slot, marcar, tirar, atual, focarLista, abrirArquivo, assumir, devolver])

  const comVoce = useMemo(
    () =>
      new Set(
        passes.passes
          .filter((passe) => valeNoNumero(passe, slot ?? passe.slot))
          .map(({ chatId }) => chaveDoChat(chatId)),
      ),
    [passes.passes, slot],
  )
  const favoritas = useMemo(() => marcadas.filter(({ favorite }) => favorite), [marcadas])
  const visiveis = soFavoritas ? favoritas : mensagens
  const faltamNovas = conversa.noPassado && !soFavoritas

  function enviar(): void {
    caixa.current?.focus()
    if (fazendo !== undefined) return
    void rascunho.enviar(canal, conversa.enviada)
  }
  function responderPelaOrdem(resposta: string): void {
    caixa.current?.focus()
    talvim.chat.send(canal, resposta, []).then(conversa.enviada, avisarFalha(NAO_RESPONDI))
  }
  function parar(): void {
    caixa.current?.focus()
    const paradas = (grupo?.membros ?? [canal]).map((id) => talvim.ants.interrupt(id))
    Promise.all(paradas).then(conversa.conferirSeParou, avisarFalha(NAO_PAREI))
  }
  function voltarAoFim(): void {
    // O botão some ao ser apertado.
    focarLista()
    void conversa.voltarAoFim()
  }
  function devolverPelaFaixa(chatId: string): void {
    // A linha some com o botão apertado.
    focarLista()
    devolver(chatId)
  }
  async function irParaMensagem(id: string): Promise<void> {
    await conversa.alcancar(id).catch(avisarFalha(NAO_ACHEI))
    flushSync(() => {
      entregas.fechar()
      conversa.setSoFavoritas(false)
    })
    mostrarMensagem(id)
  }

  const nome = ant && nomeDaObrela(ant)
  return (
    <section className="conversa" aria-label={nome ?? grupo?.nome ?? 'WhatsApp ao vivo'}>
      {slot !== null && (
        <WhatsAppConnect
          slot={slot}
          monitor={numeros.monitor}
          aoLer={numeros.anotar}
          ultimaMensagem={mensagens.at(-1)?.createdAt}
          aoLimpar={conversa.esvaziar}
        />
      )}
      {slot !== null && (
        <ComVoce
          sabemos={passes.sabemos}
          passes={passes.passes.filter((passe) => (passe.slot ?? SLOT_PADRAO) === slot)}
          rotular={(chatId) => rotuloDoContato(chatId, mensagens)}
          devolver={devolverPelaFaixa}
        />
      )}
      <Fixadas fixadas={marcadas.filter(({ pinned }) => pinned)} desafixar={acoes.fixar} />
      {mensagens.length > 0 && (
        <TopoDaConversa
          favoritas={favoritas.length}
          soFavoritas={soFavoritas}
          alternarFavoritas={() => conversa.setSoFavoritas(!soFavoritas)}
          entregas={slot === null ? entregas : undefined}
        />
      )}
      {entregas.aberta && <Gaveta entregas={entregas} nome={nome} irParaMensagem={irParaMensagem} />}

      <Lido leitura={conversa.leitura} espera="Abrindo a conversa..." falha="Não consegui ler esta conversa.">
        {() => (
          <ListaDeMensagens
            moldura={rolagem.moldura}
            mensagens={visiveis}
            posicao={soFavoritas ? 0 : conversa.posicao}
            lerAnteriores={conversa.haAnteriores && !soFavoritas ? conversa.lerAnteriores : undefined}
            lerSeguintes={faltamNovas ? conversa.lerSeguintes : undefined}
            comVoce={comVoce}
            acoes={acoes}
          >
            {mensagens.length === 0 && fazendo === undefined && (
              <ConversaVazia ant={ant} ehFeed={slot !== null} />
            )}
            {soFavoritas && visiveis.length === 0 && (
              <p className="secundario">Nenhuma mensagem favoritada neste canal ainda.</p>
            )}
            {escreve && !conversa.noPassado && fazendo === undefined && visiveis.at(-1)?.ordensPedidas && (
              <SimDaOrdem responder={responderPelaOrdem} />
            )}
            {fazendo !== undefined && !faltamNovas && (
              <AntLoader
                label={`${nome ?? 'Obrela'} está ${senha && !senha.encerrada ? 'esperando a senha' : fazendo}...`}
              />
            )}
          </ListaDeMensagens>
        )}
      </Lido>
      {conversa.leitura.valor && (faltamNovas || rolagem.longe) && (
        <div className="conversa-voltar">
          <button type="button" className="botao" onClick={voltarAoFim}>
            ↓ Voltar às mensagens mais novas
          </button>
        </div>
      )}

      {senha && <BarraDaSenha senha={senha} parar={parar} />}
      {escreve && (
        <BarraDeEscrever
          caixa={caixa}
          nome={nome ?? grupo?.nome ?? 'o grupo'}
          emGrupo={grupo !== undefined}
          rascunho={rascunho}
          ditado={ditado}
          trabalhando={fazendo !== undefined}
          enviar={enviar}
          parar={parar}
        />
      )}
      {slot !== null && (
        <BarraDoFeed
          vazio={mensagens.length === 0}
          aoLimpar={({ naoLidas }) => {
            conversa.esvaziar()
            contar(naoLidas)
          }}
        />
      )}
    </section>
  )
}

const elaNaoEsta = ({ status }: Ant): string =>
  `Ela está ${status === 'pausada' ? 'pausada' : 'fora do expediente'}. Para ela responder agora, clique em "${CONTROLES.iniciarTrabalho}" em "${TELAS.equipe}".`

function ConversaVazia({ ant, ehFeed }: { ant: Ant | undefined; ehFeed: boolean }) {
  return (
    <div className="conversa-vazia">
      {ant && <Avatar obrela={ant} tamanho={88} />}
      <p className="secundario">
        {/* As do feed somem com o tempo: dizer "ainda" negaria o que ele viu chegar. */}
        {ehFeed
          ? `Nenhuma mensagem agora. As que chegam ficam aqui por ${MINUTOS_DO_FEED} minutos.`
          : 'Nenhuma mensagem aqui ainda.'}
        {ant && ` ${ant.status === 'trabalhando' ? 'Escreva abaixo o que você precisa.' : elaNaoEsta(ant)}`}
      </p>
    </div>
  )
}
