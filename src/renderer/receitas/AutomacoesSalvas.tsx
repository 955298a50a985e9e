import { useRef, useState } from 'react'
import { ehDeAntes, pedeSenha, type Receita, type ResultadoDaReceita, usaTeclado } from '#shared/receitas'
import { AntLoader } from '../desenhos/AntLoader'
import { avisarFalha } from '../pecas/avisos'
import { Botao } from '../pecas/Botao'
import { Cartao } from '../pecas/Cartao'
import { Lido } from '../pecas/Lido'
import { type Automacoes, aceitaPerder } from './automacoes'
import { EscolhaDaSenha } from './EscolhaDaSenha'
import { Resultado } from './Resultado'

const NENHUMA =
  'Nenhuma ainda. A primeira costuma ser a mais útil: aquele painel que você abre todo dia só para olhar um número.'

const DE_TECLADO =
  'Ela passa por um teclado que o site desenha para a senha, e isso não dá para repetir: ele troca os números de lugar. Apague-a e grave outra, por um caminho que não passe por esse teclado.'

const DE_ANTES =
  'Ela foi gravada em uma versão anterior do Talvim, que guardava o caminho de outro jeito, e não dá mais para repeti-la. Grave-a de novo: ela começa no mesmo endereço, e a nova fica no lugar desta.'

export function AutomacoesSalvas(automacoes: Automacoes) {
  const { salvas } = automacoes
  const lugar = useRef<HTMLDivElement>(null)

  async function apagar({ id, nome }: Receita): Promise<void> {
    if (!(await talvim.ui.confirmar(`Apagar a automação "${nome}"?`))) return
    salvas.trocar(await talvim.receitas.apagar(id))
    lugar.current?.focus()
  }

  return (
    <Cartao titulo="Automações salvas" className="receitas">
      <div ref={lugar} tabIndex={-1} className="assunto pouso">
        <Lido leitura={salvas} espera="Lendo..." falha="Não consegui ler as automações salvas.">
          {(receitas) =>
            receitas.length === 0 ? (
              <p className="vazio">{NENHUMA}</p>
            ) : (
              <ul className="painel-linhas receitas-salvas">
                {receitas.map((receita) => (
                  // Corrigida, ela larga o resultado que era dos passos antigos.
                  <Salva key={receita.id + receita.atualizadaEm} {...{ receita, apagar, ...automacoes }} />
                ))}
              </ul>
            )
          }
        </Lido>
      </div>
    </Cartao>
  )
}

type DaSalva = Automacoes & { receita: Receita; apagar: (receita: Receita) => Promise<void> }

function Salva({ receita, apagar, gestos, gravador, senhas, salvas }: DaSalva) {
  const { id, nome, passos, dominios, ultima, emCurso, credencialId = '' } = receita
  const antiga = ehDeAntes(passos)
  const [resultado, setResultado] = useState<ResultadoDaReceita>()

  const executar = () =>
    gestos.fazer(`executar ${id}`, `Não consegui executar "${nome}".`, async () => {
      setResultado(undefined)
      setResultado(await talvim.receitas.executar(id))
      await salvas.reler()
    })

  async function abrir(gravar: typeof gravador.corrigir): Promise<void> {
    const { rascunho } = gravador.leitura.valor ?? {}
    if (!rascunho || (await aceitaPerder(rascunho))) await gravar(receita)
  }

  async function aceitar(): Promise<void> {
    await talvim.receitas.aceitarResposta(id)
    const relidas = await salvas.reler()
    setResultado(relidas?.find((outra) => outra.id === id)?.ultima)
  }

  async function amarrar(senha: string): Promise<void> {
    await talvim.receitas
      .credencial(id, senha || null)
      .catch(avisarFalha(`Não consegui mudar a senha de "${nome}".`))
    await salvas.reler()
  }

  return (
    <li>
      <div className="painel-item">
        <strong>{nome}</strong>
        <p className="nota">
          {passos.length} passos · {dominios.join(', ')} ·{' '}
          {emCurso ? (
            `está no passo ${emCurso.passo}`
          ) : (
            <span className={ultima?.ok === false ? 'aviso' : undefined}>
              {comoFoi(ultima)}
              {/* Com o resultado aberto, ele já diz o motivo. */}
              {!resultado && ultima?.falhou?.motivo && `: ${ultima.falhou.motivo}`}
            </span>
          )}
        </p>
        {antiga ? (
          <p className="nota aviso">{DE_ANTES}</p>
        ) : (
          usaTeclado(passos) && <p className="nota aviso">{DE_TECLADO}</p>
        )}
      </div>
      <div className="botoes">
        {antiga ? (
          <Botao
            aria-description={nome}
            travado={gestos.ocupado || gravador.leitura.valor?.gravando}
            fazer={() =>
              abrir(gravador.gravarDeNovo).catch(avisarFalha(`Não consegui abrir a gravação de "${nome}".`))
            }
          >
            Gravar de novo
          </Botao>
        ) : (
          <>
            <Botao
              title="Abre o site para você remarcar o passo que quebrou"
              aria-description={nome}
              travado={gestos.ocupado || gravador.leitura.valor?.gravando}
              fazer={() =>
                abrir(gravador.corrigir).catch(avisarFalha(`Não consegui abrir a correção de "${nome}".`))
              }
            >
              Corrigir
            </Botao>
            <Botao aria-description={nome} travado={gestos.ocupado} fazer={executar}>
              Executar
            </Botao>
          </>
        )}
        <Botao
          className="link perigo"
          aria-description={nome}
          fazer={() => apagar(receita).catch(avisarFalha(`Não consegui apagar "${nome}".`))}
        >
          Apagar
        </Botao>
      </div>
      {pedeSenha(passos) && <EscolhaDaSenha senhas={senhas} escolhida={credencialId} mudar={amarrar} />}
      {gestos.emCurso === `corrigir ${id}` && <AntLoader label="Abrindo a janela..." />}
      {gestos.emCurso === `executar ${id}` && <AntLoader label="Repetindo os passos..." />}
      {resultado && (
        <Resultado
          resultado={resultado}
          aceitar={() => aceitar().catch(avisarFalha(`Não consegui guardar isso em "${nome}".`))}
        />
      )}
    </li>
  )
}

function comoFoi(ultima: ResultadoDaReceita | undefined): string {
  if (!ultima) return 'nunca rodou'
  return ultima.ok
    ? `última: ok, ${ultima.dados.length} dado(s)`
    : `última: falhou no passo ${ultima.falhou?.passo ?? '?'}`
}
