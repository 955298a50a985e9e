import { useState } from 'react'
import { aceitarResposta, pedeSenha, type ResultadoDaReceita } from '#shared/receitas'
import { NovaSenha } from '../cofre/NovaSenha'
import type { Senhas } from '../cofre/useSenhas'
import { AntLoader } from '../desenhos/AntLoader'
import { Botao } from '../pecas/Botao'
import { Modal } from '../pecas/Modal'
import { type Automacoes, aceitaPerder } from './automacoes'
import { EscolhaDaSenha } from './EscolhaDaSenha'
import { Passos } from './Passos'
import { Resultado } from './Resultado'
import type { Rascunho } from './useGravador'

/** O resultado mora aqui, e some com o rascunho: só o teste destes passos, com esta senha, abre o salvar. */
export function TestarESalvar(props: Automacoes & { rascunho: Rascunho }) {
  const { rascunho, gravador, gestos, senhas, salvas } = props
  const { receita, legiveis } = rascunho
  const [escolhida, setSenha] = useState<string>()
  // De volta de outra aba, as salvas podem chegar depois desta.
  const senha = escolhida ?? salvas.valor?.find(({ id }) => id === receita.id)?.credencialId ?? ''
  const [teste, setTeste] = useState<{ de: unknown[]; resultado: ResultadoDaReceita }>()
  const resultado = teste?.de[0] === senha && teste.de[1] === receita ? teste.resultado : undefined

  const testar = () =>
    gestos.fazer('testar', 'Não consegui testar a automação.', async () => {
      const { nome, dominios, passos } = receita
      setTeste(undefined)
      setTeste({
        de: [senha, receita],
        resultado: await talvim.receitas.testar({ nome, dominios, passos }, senha || null),
      })
    })

  function aceitar(recusado: ResultadoDaReceita): void {
    const aceito = aceitarResposta(receita.passos, recusado)
    const mudada = { ...receita, passos: aceito.passos }
    gravador.trocarReceita(mudada)
    setTeste({ de: [senha, mudada], resultado: aceito.resultado })
  }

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
      {pedeSenha(receita.passos) && (
        <SenhaDoTeste senhas={senhas} sites={receita.dominios} escolhida={senha} mudar={setSenha} />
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
      {resultado && <Resultado resultado={resultado} aceitar={() => aceitar(resultado)} />}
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
