import { useEffect, useEffectEvent, useState } from 'react'
import {
  aceitarResposta,
  type EntradaDeReceita,
  pedeSenha,
  type ResultadoDaReceita,
  semOQueHaAoLado,
  ultimoAperto,
} from '#shared/receitas'
import { NovaSenha } from '../cofre/NovaSenha'
import type { Senhas } from '../cofre/useSenhas'
import { AntLoader } from '../desenhos/AntLoader'
import { Botao } from '../pecas/Botao'
import { Modal } from '../pecas/Modal'
import { AltoDaPagina } from './AltoDaPagina'
import { type Automacoes, aceitaPerder } from './automacoes'
import { EscolhaDaSenha } from './EscolhaDaSenha'
import { Passos } from './Passos'
import { Resultado } from './Resultado'
import type { Rascunho } from './useGravador'

type Teste = { receita: EntradaDeReceita; senha: string; resultado: ResultadoDaReceita }

/** Continua enquanto ele vai a outra aba, que é onde está o botão que para tudo. */
let pedido: Promise<Teste> | undefined

/** Só o teste destes passos, com esta senha, abre o salvar. */
export function TestarESalvar(props: Automacoes & { rascunho: Rascunho }) {
  const { rascunho, gravador, gestos, senhas, salvas } = props
  const { receita, legiveis } = rascunho
  const aperto = ultimoAperto(receita.passos)
  const [feito, setFeito] = useState<Teste>()
  const teste = feito?.receita === receita ? feito : undefined
  const [escolhida, setSenha] = useState<string>()
  // De volta de outra aba, as salvas podem chegar depois desta.
  const senha =
    escolhida ?? teste?.senha ?? salvas.valor?.find(({ id }) => id === receita.id)?.credencialId ?? ''
  const resultado = gestos.emCurso !== 'testar' && teste?.senha === senha ? teste.resultado : undefined

  const esperar = (novo: Promise<Teste>) =>
    gestos.fazer('testar', 'Não consegui testar a automação.', async () => {
      pedido = novo
      setFeito(await novo)
    })
  const voltar = useEffectEvent(() => pedido && esperar(pedido))
  useEffect(() => void voltar(), [])

  function testar(): Promise<void> {
    const { nome, dominios, passos } = receita
    const testada = talvim.receitas.testar({ nome, dominios, passos }, senha || null)
    return esperar(testada.then((resultado) => ({ receita, senha, resultado })))
  }

  function aceitar(recusado: ResultadoDaReceita): void {
    const aceito = aceitarResposta(receita.passos, recusado)
    const mudada = { ...receita, passos: aceito.passos }
    gravador.trocarReceita(mudada)
    void esperar(Promise.resolve({ receita: mudada, senha, resultado: aceito.resultado }))
  }

  const usarOUnico = ({ falhou }: ResultadoDaReceita) =>
    gravador.mudarPassos((passos) =>
      passos.map((passo, i) => (i + 1 === falhou?.passo ? semOQueHaAoLado(passo) : passo)),
    )

  const salvar = () =>
    gestos.fazer('salvar', 'Não consegui salvar a automação.', async () => {
      const resposta = await talvim.receitas.salvar({ ...receita, credencialId: senha || undefined })
      if (!resposta.ok) return gravador.mostrarErro(resposta.motivo)
      await salvas.reler()
      gravador.largarRascunho()
    })

  const descartar = () =>
    gestos.fazer('descartar', 'Não consegui descartar a gravação.', async () => {
      if (await aceitaPerder(rascunho)) gravador.largarRascunho()
    })

  return (
    <>
      <Passos
        passos={receita.passos}
        legiveis={legiveis}
        aoEscolher={gravador.escolher}
        aoTirar={gravador.tirar}
        emDestaque={resultado?.falhou && resultado.falhou.passo - 1}
      />
      <p className="nota">
        Domínios desta automação: <strong>{receita.dominios.join(', ') || '—'}</strong>. Se a página levar
        para fora deles, a execução para e avisa — é o que impede a automação de trabalhar noutro site sem
        você saber.
      </p>
      <AltoDaPagina passos={receita.passos} mudar={(passos) => gravador.mudarPassos(() => passos)} />
      {pedeSenha(receita.passos) && (
        <SenhaDoTeste senhas={senhas} sites={receita.dominios} escolhida={senha} mudar={setSenha} />
      )}
      {aperto && (
        <p className="nota aviso">
          O teste faz tudo de verdade: {aperto.nome} será {aperto.feito} outra vez.
        </p>
      )}
      <div className="botoes">
        <Botao className={resultado?.ok ? 'botao' : 'botao primario'} travado={gestos.ocupado} fazer={testar}>
          Executar agora (teste)
        </Botao>
        <Botao className="botao primario" travado={gestos.ocupado || !resultado?.ok} fazer={salvar}>
          Salvar automação
        </Botao>
        <Botao className="link perigo" travado={gestos.ocupado} fazer={descartar}>
          Descartar
        </Botao>
      </div>
      {gestos.emCurso === 'testar' && <AntLoader label="Repetindo os passos..." />}
      {resultado && (
        <Resultado
          resultado={resultado}
          aceitar={() => aceitar(resultado)}
          usarOUnico={() => usarOUnico(resultado)}
        />
      )}
      {!resultado?.ok && (
        <p className="nota">
          Salvar abre depois de um teste que deu certo: automação que ninguém conferiu erra em silêncio, e o
          erro chega como um número errado no seu relatório.
        </p>
      )}
      <p className="nota aviso">Ainda não está salva: se você fechar o Talvim, esta gravação se perde.</p>
    </>
  )
}

type DaSenha = { senhas: Senhas; sites: string[]; escolhida: string; mudar: (id: string) => void }

/** A senha nova se guarda aqui mesmo: ir até a aba Segurança custaria o teste. */
function SenhaDoTeste({ senhas, sites, escolhida, mudar }: DaSenha) {
  const [guardando, setGuardando] = useState(false)

  async function aoGuardar(id: string): Promise<void> {
    await senhas.reler()
    mudar(id)
    setGuardando(false)
  }

  return (
    <div className="botoes">
      <EscolhaDaSenha {...{ senhas, escolhida, mudar }} />
      <Botao className="link" fazer={() => setGuardando(true)}>
        Guardar uma senha nova
      </Botao>
      {guardando && (
        <Modal titulo="Guardar uma senha nova" aoFechar={() => setGuardando(false)}>
          <div className="assunto">
            <NovaSenha sitesSugeridos={sites} aoGuardar={aoGuardar} />
          </div>
        </Modal>
      )}
    </div>
  )
}
