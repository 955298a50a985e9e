import { type KeyboardEvent, useState } from 'react'
import { MINIMO_DO_APELIDO } from '#shared/cofre'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Campo } from '../pecas/Campo'
import { useLeitura } from '../pecas/useLeitura'
import './nova-senha.css'

type Props = { sitesSugeridos?: string[]; aoGuardar: (id: string) => unknown }

const EM_BRANCO = { apelido: '', usuario: '', sites: '', senha: '' }
const SEM_RESPOSTA = 'Não consegui guardar a senha agora. Tente de novo.'

/** Sem cofre ele lê isso antes de digitar, e não depois. */
export function NovaSenha(props: Props) {
  // O mesmo cofre guarda a conta e as senhas de site.
  const { valor: temCofre } = useLeitura({
    ler: talvim.contas.podeLembrar,
    rastro: '[cofre] não consegui saber se há um cofre de senhas',
  })
  if (temCofre !== false) return <Formulario {...props} />
  return (
    <p className="nota aviso">
      O cofre de senhas deste computador não abriu, e sem ele o Talvim não guarda senha de site.
    </p>
  )
}

/** Só grava no botão: senha não se grava a cada tecla. */
function Formulario({ sitesSugeridos = [], aoGuardar }: Props) {
  const [digitado, setDigitado] = useState({ ...EM_BRANCO, sites: sitesSugeridos.join(', ') })
  const [guardando, setGuardando] = useState(false)
  const [erro, setErro] = useState('')
  const { sites, ...entrada } = digitado
  const travado =
    guardando || entrada.apelido.trim().length < MINIMO_DO_APELIDO || !entrada.senha || !sites.trim()

  async function guardar(): Promise<void> {
    const dominios = sites.split(',').flatMap((site) => site.trim() || [])
    setErro('')
    setGuardando(true)
    const resposta = await talvim.cofre.guardar({ ...entrada, dominios }).catch((falha: unknown) => {
      console.error('[cofre] não consegui guardar a senha:', falha)
      return { ok: false, erro: SEM_RESPOSTA } as const
    })
    setGuardando(false)
    if (!resposta.ok) return setErro(resposta.erro)
    setDigitado(EM_BRANCO)
    aoGuardar(resposta.id)
  }

  const campo = (nome: keyof typeof EM_BRANCO) => ({
    valor: digitado[nome],
    mudar: (valor: string) => setDigitado((antes) => ({ ...antes, [nome]: valor })),
    onKeyDown: ({ key }: KeyboardEvent) => key === 'Enter' && !travado && guardar(),
    spellCheck: false,
  })

  return (
    <>
      <div className="nova-senha">
        <Campo rotulo="Nome" placeholder="banco, portal da prefeitura..." {...campo('apelido')} />
        <Campo rotulo="Usuário" placeholder="seu login no site" {...campo('usuario')} />
        <Campo
          rotulo="Sites onde vale"
          className="nova-senha-sites"
          placeholder="meubanco.com.br, fornecedor.com.br"
          dica={
            <>
              Separe por vírgula. A senha <strong>só</strong> é digitada nestes endereços (e nos subdomínios
              deles) — se a automação passar por outro site, ela para e avisa, em vez de digitar a sua senha
              lá.
            </>
          }
          {...campo('sites')}
        />
        <Campo rotulo="Senha" type="password" autoComplete="new-password" {...campo('senha')} />
      </div>
      <Botao className="botao primario" travado={travado} fazer={guardar}>
        🔒 Guardar senha
      </Botao>
      {erro && (
        <Caixa tom="erro" aVista>
          {erro}
        </Caixa>
      )}
    </>
  )
}
