import { useRef } from 'react'
import type { CredencialNaTela } from '#shared/cofre'
import { avisarFalha } from '../pecas/avisos'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Cartao } from '../pecas/Cartao'
import { Lido } from '../pecas/Lido'
import { NovaSenha } from './NovaSenha'
import { NAO_LI_AS_SENHAS, useSenhas } from './useSenhas'

const O_QUE_PARA = 'As automações que dependem dela vão parar de funcionar até você cadastrar de novo.'

export function SenhasDeSite() {
  const senhas = useSenhas()
  const comeco = useRef<HTMLParagraphElement>(null)

  async function apagar({ id, apelido }: CredencialNaTela): Promise<void> {
    if (!(await talvim.ui.confirmar(`Apagar a senha "${apelido}"?`, O_QUE_PARA))) return
    await talvim.cofre.apagar(id)
    comeco.current?.focus()
    await senhas.reler()
  }

  return (
    <Cartao titulo="Senhas de site">
      <p ref={comeco} tabIndex={-1} className="nota pouso">
        Guarde aqui as senhas que as suas automações precisam digitar. Elas ficam cifradas neste computador,{' '}
        <strong>nunca passam pela Obrela</strong> e só são usadas nos sites que você listar.
      </p>
      <Lido leitura={senhas} espera="Lendo..." falha={NAO_LI_AS_SENHAS}>
        {({ danificado, credenciais }) => (
          <>
            {danificado && (
              <Caixa tom="erro" titulo="As senhas que estavam guardadas aqui se danificaram.">
                Cadastre-as de novo abaixo e, em cada automação que digita uma, escolha a senha nova.
              </Caixa>
            )}
            {credenciais.length > 0 && (
              <ul className="painel-linhas">
                {credenciais.map((credencial) => (
                  <LinhaDaSenha key={credencial.id} credencial={credencial} apagar={apagar} />
                ))}
              </ul>
            )}
          </>
        )}
      </Lido>
      <NovaSenha aoGuardar={senhas.reler} />
    </Cartao>
  )
}

type DaLinha = { credencial: CredencialNaTela; apagar: (credencial: CredencialNaTela) => Promise<void> }

function LinhaDaSenha({ credencial, apagar }: DaLinha) {
  const { apelido, usuario, dominios, usadaEm } = credencial
  const uso = usadaEm ? `usada em ${new Date(usadaEm).toLocaleDateString('pt-BR')}` : 'nunca usada'
  return (
    <li>
      <div className="painel-item">
        <strong>{apelido}</strong>
        <p className="nota">{[usuario, dominios.join(', '), uso].filter(Boolean).join(' · ')}</p>
      </div>
      <Botao
        className="link perigo"
        aria-description={apelido}
        fazer={() => apagar(credencial).catch(avisarFalha(`Não consegui apagar a senha "${apelido}".`))}
      >
        Apagar
      </Botao>
    </li>
  )
}
