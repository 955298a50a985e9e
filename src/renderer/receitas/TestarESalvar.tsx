import { useState } from 'react'
import { pedeSenha, type Receita, ultimoAperto } from '#shared/receitas'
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
import type { Gravacao } from './useGravador'

type Props = Automacoes & { gravacao: Gravacao; rascunho: Receita }

/** Só o teste destes passos, com esta senha, abre o salvar. */
export function TestarESalvar({ gravacao, rascunho, gravador, gestos, senhas, salvas }: Props) {
  const { id, passos, dominios, credencialId = '', ultima } = rascunho
  const aperto = ultimoAperto(passos)
  const ocupado = gestos.ocupado || gravacao.testando
  const resultado = gravacao.testando ? undefined : ultima
  const { reler } = gravador.leitura

  const mudar = (falha: string, pedir: () => Promise<unknown>) =>
    gestos.fazer('mudar', falha, () => pedir().then(reler))

  const testar = () => gestos.fazer('testar', 'Não consegui testar a automação.', talvim.receitas.testar)

  const salvar = () =>
    gestos.fazer('salvar', 'Não consegui salvar a automação.', async () => {
      const resposta = await talvim.receitas.salvar({ ...rascunho, id: rascunho.noLugarDe })
      gravador.mostrarErro(resposta.ok ? '' : resposta.motivo)
      await Promise.all([salvas.reler(), reler()])
    })

  const descartar = () =>
    mudar('Não consegui descartar a gravação.', async () => {
      if (await aceitaPerder(rascunho)) await talvim.receitas.apagar(id)
    })

  return (
    <>
      <Passos gravacao={gravacao} emDestaque={resultado?.falhou && resultado.falhou.passo - 1} />
      <p className="nota">
        Domínios desta automação: <strong>{dominios.join(', ') || '—'}</strong>. Se a página levar para fora
        deles, a execução para e avisa — é o que impede a automação de trabalhar noutro site sem você saber.
      </p>
      <AltoDaPagina passos={passos} />
      {pedeSenha(passos) && (
        <SenhaDoTeste
          senhas={senhas}
          sites={dominios}
          escolhida={credencialId}
          mudar={(senha) =>
            mudar('Não consegui mudar a senha.', () => talvim.receitas.credencial(id, senha || null))
          }
        />
      )}
      {aperto && (
        <p className="nota aviso">
          O teste faz tudo de verdade: {aperto.nome} será {aperto.feito} outra vez.
        </p>
      )}
      <div className="botoes">
        <Botao className={resultado?.ok ? 'botao' : 'botao primario'} travado={ocupado} fazer={testar}>
          Executar agora (teste)
        </Botao>
        <Botao className="botao primario" travado={ocupado || !resultado?.ok} fazer={salvar}>
          Salvar automação
        </Botao>
        <Botao className="link perigo" travado={ocupado} fazer={descartar}>
          Descartar
        </Botao>
      </div>
      {gravacao.testando && <AntLoader label="Repetindo os passos..." />}
      {resultado && (
        <Resultado
          resultado={resultado}
          aceitar={() => mudar('Não consegui guardar isso.', () => talvim.receitas.aceitarResposta(id))}
        />
      )}
      {!resultado?.ok && (
        <p className="nota">
          Salvar abre depois de um teste que deu certo: automação que ninguém conferiu erra em silêncio, e o
          erro chega como um número errado no seu relatório.
        </p>
      )}
    </>
  )
}

type DaSenha = { senhas: Senhas; sites: string[]; escolhida: string; mudar: (id: string) => void }

/** A senha nova se guarda aqui mesmo, sem ir até a aba Segurança. */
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
