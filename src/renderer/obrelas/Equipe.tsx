import { useRef, useState } from 'react'
import { MINUTOS_PARA_TERMINAR } from '#shared/expediente'
import { nomeDaObrela } from '#shared/obrelas'
import { ACESSOS, PAINEIS, TELAS } from '#shared/telas'
import { nomear } from '../formatos/nomes'
import { ConectarWhatsApp } from '../numeros/ConectarWhatsApp'
import { SemConexao } from '../numeros/SemConexao'
import { useForaDoWhatsApp } from '../numeros/useForaDoWhatsApp'
import { useNumerosDaEmpresa } from '../numeros/useNumerosDaEmpresa'
import { avisarFalha } from '../pecas/avisos'
import { Botao } from '../pecas/Botao'
import { ConviteAoBook } from '../pecas/ConviteAoBook'
import type { Casca } from '../pecas/casca'
import { ObrelasLidas } from '../pecas/ObrelasLidas'
import { useAEspera } from '../pecas/useAEspera'
import { useLeitura } from '../pecas/useLeitura'
import { DUAS_RESPOSTAS, menusLigados, queRespondemJuntas } from './clientes'
import { LinhaDaObrela } from './LinhaDaObrela'
import { QuemEspera } from './QuemEspera'
import './equipe.css'

/** As contratadas: quem trabalha, quando, com que acessos e com que ordens. */
export function Equipe({ casca }: { casca: Casca }) {
  const [abertas, setAbertas] = useState(casca.onde ? [casca.onde] : [])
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
  const { numeros } = useNumerosDaEmpresa()
  const { fora, sairam, nenhumConectado, semConexao, chaveRecusada } = useForaDoWhatsApp()
  const titulo = useRef<HTMLHeadingElement>(null)
  const alternar = (id: string) =>
    setAbertas((ids) => (ids.includes(id) ? ids.filter((aberta) => aberta !== id) : [...ids, id]))

  // Os botões somem com a linha de quem saiu da lista.
  const focarTitulo = () => titulo.current?.focus({ preventScroll: true })

  function lerFicouFechado(): void {
    focarTitulo()
    void talvim.whatsapp
      .lerFicouFechado()
      .then(ficouFechado.reler, avisarFalha('Não consegui guardar isso. Tente de novo.'))
  }

  return (
    <section className="tela">
      <h1 ref={titulo} tabIndex={-1} className="pouso">
        {TELAS.equipe}
      </h1>
      <SemConexao semConexao={semConexao && !nenhumConectado} chaveRecusada={chaveRecusada} />
      <QuemEspera focarTitulo={focarTitulo} />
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
                  aEspera={aEspera[ant.id]?.length ?? 0}
                  decidir={() => casca.abrir('obreleiro', ant.id)}
                  recarregar={casca.recarregar}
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
