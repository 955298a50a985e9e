import { useRef, useState } from 'react'
import { chaveNaoAceita } from '#shared/contas'
import { MINUTOS_PARA_TERMINAR } from '#shared/expediente'
import type { ClienteSemResposta } from '#shared/mensagens'
import { canalDoNumero } from '#shared/numeros'
import { nomeDaObrela } from '#shared/obrelas'
import { ACESSOS, PAINEIS, TELAS } from '#shared/telas'
import { identificarContato } from '../formatos/contatos'
import { nomear } from '../formatos/nomes'
import { ConectarWhatsApp } from '../numeros/ConectarWhatsApp'
import { useForaDoWhatsApp } from '../numeros/useForaDoWhatsApp'
import { useNumerosDaEmpresa } from '../numeros/useNumerosDaEmpresa'
import { avisarFalha } from '../pecas/avisos'
import { Botao } from '../pecas/Botao'
import { ConviteAoBook } from '../pecas/ConviteAoBook'
import type { Casca } from '../pecas/casca'
import { ObrelasLidas } from '../pecas/ObrelasLidas'
import { useAEspera } from '../pecas/useAEspera'
import { useLeitura } from '../pecas/useLeitura'
import { type Passes, usePasses } from '../pecas/usePasses'
import { useSemResposta } from '../pecas/useSemResposta'
import { DUAS_RESPOSTAS, menusLigados, queRespondemJuntas } from './clientes'
import { LinhaDaObrela } from './LinhaDaObrela'
import './equipe.css'

const TETO_A_VISTA = 4
const ONDE_DEVOLVER = `no canal WhatsApp do ${TELAS.obreleiro}`

/** As contratadas: quem trabalha, quando, com que acessos e com que ordens. */
export function Equipe({ casca }: { casca: Casca }) {
  const [abertas, setAbertas] = useState(casca.onde ? [casca.onde] : [])
  const semResposta = useSemResposta()
  const aEspera = useAEspera()
  const atendimento = useLeitura({
    ler: talvim.atendimento.obter,
    rastro: '[equipe] não consegui ler se o menu de atendimento está ligado',
  })
  const menus = atendimento.valor && menusLigados(atendimento.valor.roteiros, casca.contratadas)
  const juntas = menus ? queRespondemJuntas(casca.contratadas, menus) : []
  const piloto = useLeitura({
    ler: talvim.piloto.obter,
    rastro: '[equipe] não consegui ler o modo piloto',
  })
  const ficouFechado = useLeitura({
    ler: talvim.whatsapp.ficouFechado,
    rastro: '[equipe] não consegui ler se o aplicativo ficou fechado',
  })
  const { assumir, passes } = usePasses()
  const { numeros } = useNumerosDaEmpresa()
  const { fora, sairam, nenhumConectado, semConexao, chaveRecusada } = useForaDoWhatsApp()
  const titulo = useRef<HTMLHeadingElement>(null)
  const alternar = (id: string) =>
    setAbertas((ids) => (ids.includes(id) ? ids.filter((aberta) => aberta !== id) : [...ids, id]))

  function recarregar(): void {
    casca.recarregar()
    void semResposta.reler()
  }

  // Os botões somem com a linha de quem saiu da lista.
  const focarTitulo = () => titulo.current?.focus({ preventScroll: true })

  function lerFicouFechado(): void {
    focarTitulo()
    void talvim.whatsapp
      .lerFicouFechado()
      .then(ficouFechado.reler, avisarFalha('Não consegui guardar isso. Tente de novo.'))
  }
  async function assumirCliente({ chatId, slot }: ClienteSemResposta, quem: string): Promise<void> {
    if (await assumir(chatId, slot, quem, ONDE_DEVOLVER)) focarTitulo()
  }
  function jaRespondi(clientes: ClienteSemResposta[]): void {
    focarTitulo()
    void talvim.whatsapp
      .jaRespondi(clientes.map(({ id }) => id))
      .then(semResposta.reler, avisarFalha('Não consegui guardar isso. Tente de novo.'))
  }

  return (
    <section className="tela">
      <h1 ref={titulo} tabIndex={-1} className="pouso">
        {TELAS.equipe}
      </h1>
      <ObrelasLidas casca={casca}>
        {casca.contratadas.length === 0 ? (
          <ConviteAoBook casca={casca}>
            {`Você ainda não contratou nenhuma Obrela. Visite o ${TELAS.book}. 🐜`}
          </ConviteAoBook>
        ) : (
          <>
            {ficouFechado.valor ? (
              <p className="sem-resposta">
                {ficouFechado.valor}{' '}
                <Botao className="link" fazer={lerFicouFechado}>
                  Já conferi
                </Botao>
              </p>
            ) : (
              <p className="introducao">
                Com o Talvim fechado, ninguém é atendido, e quem escreve nessa hora não aparece aqui: veja no
                celular da empresa.
              </p>
            )}
            {nenhumConectado && (
              <p className="sem-resposta">
                O WhatsApp da empresa não está conectado, e nenhum cliente é atendido.{' '}
                <ConectarWhatsApp casca={casca} className="link" />
              </p>
            )}
            {!nenhumConectado &&
              numeros
                .filter(({ slot }) => sairam.includes(slot))
                .map(({ slot, rotulo }) => (
                  <p key={slot} className="sem-resposta">
                    O número "{rotulo}" saiu do WhatsApp, e ninguém é atendido por ele.{' '}
                    <ConectarWhatsApp casca={casca} className="link" slot={slot} />
                  </p>
                ))}
            {semConexao && !nenhumConectado && (
              <p className="sem-resposta">
                O Talvim está sem conexão com o serviço dele, e nenhum cliente é atendido.{' '}
                {chaveRecusada ? chaveNaoAceita(CONTATO_DO_SUPORTE) : 'Confira a internet do computador.'}
              </p>
            )}
            <PassadasAVoce passes={passes} abrir={casca.abrir} />
            {juntas.length > 0 && (
              <p className="nota">
                <strong>{nomear(juntas.map(nomeDaObrela))}</strong> respondem no mesmo número:{' '}
                {DUAS_RESPOSTAS} Para só uma responder, deixe <strong>{ACESSOS.responder}</strong> marcado só
                nela, em {PAINEIS.acessos}.
              </p>
            )}
            <ul className="equipe-linhas">
              {casca.contratadas.map((ant) => (
                <LinhaDaObrela
                  key={ant.id}
                  ant={ant}
                  equipe={casca.contratadas}
                  menus={menus}
                  foraDoWhatsApp={fora}
                  emPiloto={piloto.valor?.ligadoEm ?? []}
                  aberta={abertas.includes(ant.id)}
                  alternar={() => alternar(ant.id)}
                  veioPelasOrdens={casca.onde === ant.id}
                  aoDemitir={focarTitulo}
                  aEspera={aEspera[ant.id] ?? 0}
                  decidir={() => casca.abrir('obreleiro', ant.id)}
                  semResposta={semResposta.valor?.[ant.id] ?? []}
                  assumir={assumirCliente}
                  jaRespondi={jaRespondi}
                  recarregar={recarregar}
                />
              ))}
            </ul>
            <Dicas abrirConfiguracoes={() => casca.abrir('configuracoes')} />
          </>
        )}
      </ObrelasLidas>
    </section>
  )
}

type Passadas = Pick<Casca, 'abrir'> & Pick<Passes, 'passes'>

/** O aviso de quando ela a passou se perde com a janela, e a pessoa continua esperando por ele. */
function PassadasAVoce({ passes, abrir }: Passadas) {
  const passadas = passes.filter(({ por }) => por === 'obrela')
  const [primeira] = passadas
  if (!primeira) return null
  const quem = passadas.slice(0, TETO_A_VISTA).map(identificarContato)
  const outras = passadas.length - quem.length
  return (
    <p className="sem-resposta">
      <strong>{passadas.length === 1 ? 'Espera por uma pessoa:' : 'Esperam por uma pessoa:'}</strong>{' '}
      {nomear(outras > 0 ? [...quem, `mais ${outras}`] : quem)}. Responda pelo celular da empresa.{' '}
      <Botao className="link" fazer={() => abrir('obreleiro', canalDoNumero(primeira.slot))}>
        Ver e devolver
      </Botao>
    </p>
  )
}

function Dicas({ abrirConfiguracoes }: { abrirConfiguracoes: () => void }) {
  return (
    <footer className="nota equipe-dicas">
      <p>
        Um horário que termina depois da meia-noite (ex.: 22:00 às 06:00) é entendido como turno da noite.
        Marcar <strong>24 horas</strong> faz ela atender o dia inteiro nos dias escolhidos. Depois do fim do
        horário, ela ainda termina, por até {MINUTOS_PARA_TERMINAR} minutos, as conversas que já tinha
        começado com clientes.
      </p>
      <p>
        O <strong>menu de atendimento</strong> e as <strong>conexões</strong> com seus sistemas ficam em{' '}
        {TELAS.configuracoes}.{' '}
        <button type="button" className="link" onClick={abrirConfiguracoes}>
          Abrir {TELAS.configuracoes}
        </button>
      </p>
    </footer>
  )
}
