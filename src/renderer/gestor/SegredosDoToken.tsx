import { type FocusEvent, useEffect, useState } from 'react'
import { type ChaveDoToken, RECUPERACAO_QTD } from '#shared/token'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Campo, CampoLongo } from '../pecas/Campo'
import { CampoDoCodigo } from './CampoDoCodigo'
import { QrDaChave } from './QrDaChave'
import type { TokenNaTela } from './useToken'

type DaChave = { chave: ChaveDoToken; token: TokenNaTela }

const COPIADO_POR_MS = 2_000

export function ChaveNova({ chave, token }: DaChave) {
  return (
    <>
      <Caixa tom="neutro" titulo="1. Cadastre esta chave no seu autenticador">
        No Google Authenticator, Authy ou 1Password: <em>adicionar conta → inserir chave de configuração</em>.
        Nome sugerido: <strong>Talvim (gestor)</strong>.
      </Caixa>
      <Chave chave={chave} token={token} />
      <CampoDoCodigo
        semFoco
        rotulo="2. O código que ele mostra agora"
        dica="é isto que prova que deu certo"
        botao="Ligar aprovação pelo autenticador"
        conferindo={token.conferindo}
        conferir={token.conferir}
        cancelar={token.fechar}
      />
      <p className="nota">
        Guarde a chave em lugar seguro. Se esquecer agora, dá para ver de novo depois — com um código do
        autenticador na mão.
      </p>
    </>
  )
}

export function ChaveGuardada({ chave, token }: DaChave) {
  return (
    <>
      <Caixa tom="aviso" titulo="Esta é a sua chave — guarde agora">
        É a mesma que já está no seu celular. Guarde num lugar seguro (gerenciador de senhas, papel na
        gaveta): é ela que devolve o acesso se você trocar de aparelho.
      </Caixa>
      <Chave chave={chave} token={token} />
      <Botao fazer={token.fechar}>Já guardei, fechar</Botao>
    </>
  )
}

export function CodigosDeRecuperacao({ codigos, token }: { codigos: string[]; token: TokenNaTela }) {
  const texto = codigos.join('\n')
  return (
    <>
      <Caixa tom="aviso" titulo={`Guarde estes ${RECUPERACAO_QTD} códigos agora — eles não aparecem de novo`}>
        Cada um serve <strong>uma vez</strong> e só para <strong>desligar</strong> a aprovação pelo
        autenticador. São eles que devolvem o controle se você{' '}
        <strong>perder, trocar ou formatar o celular</strong>. Guarde num gerenciador de senhas ou imprima e
        deixe numa gaveta — nunca no mesmo celular do autenticador.
      </Caixa>
      <div className="gestor-copiavel">
        <CampoLongo
          rotulo="Códigos"
          dica="ao digitar, tanto faz o hífen, a maiúscula ou a minúscula"
          rows={4}
          valor={texto}
          onFocus={selecionarTudo}
        />
        <Copiar oQue="os códigos" texto={texto} token={token} />
      </div>
      <Botao fazer={token.fechar}>Já guardei, fechar</Botao>
    </>
  )
}

function Chave({ chave, token }: DaChave) {
  return (
    <div className="gestor-chave">
      <QrDaChave uri={chave.uri} />
      <div className="assunto">
        <div className="gestor-copiavel">
          {/* Quem a digita no celular precisa dela inteira, por mais estreita que seja a janela. */}
          <CampoLongo
            rotulo="Chave"
            rows={1}
            dica={`${chave.segredo.length} caracteres; os espaços são só para ler`}
            valor={chave.grupos}
            onFocus={selecionarTudo}
          />
          <Copiar oQue="a chave" texto={chave.segredo} token={token} />
        </div>
        <div className="gestor-copiavel">
          <Campo
            rotulo="Link"
            dica="se o seu app aceitar (abre já configurado)"
            valor={chave.uri}
            onFocus={selecionarTudo}
          />
          <Copiar oQue="o link" texto={chave.uri} token={token} />
        </div>
      </div>
    </div>
  )
}

function Copiar({ oQue, texto, token }: { oQue: string; texto: string; token: TokenNaTela }) {
  const [copiado, setCopiado] = useState(false)
  useEffect(() => {
    if (!copiado) return
    const relogio = setTimeout(setCopiado, COPIADO_POR_MS, false)
    return () => clearTimeout(relogio)
  }, [copiado])

  async function copiar(): Promise<void> {
    try {
      await navigator.clipboard.writeText(texto)
      setCopiado(true)
    } catch (erro) {
      console.error('[token] não consegui copiar para a área de transferência:', erro)
      token.mostrarErro('Não consegui copiar. Selecione o texto do campo e use Ctrl+C.')
    }
  }
  return (
    <Botao aria-label={copiado ? undefined : `Copiar ${oQue}`} fazer={copiar}>
      {copiado ? 'copiado ✓' : 'Copiar'}
    </Botao>
  )
}

const selecionarTudo = ({ target }: FocusEvent<HTMLInputElement | HTMLTextAreaElement>): void =>
  target.select()
