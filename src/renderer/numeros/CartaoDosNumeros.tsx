import { useRef, useState } from 'react'
import { type NumeroWhatsApp, SLOT_PADRAO, TETO_DO_ROTULO, TETO_NUMEROS_WHATSAPP } from '#shared/numeros'
import { TELAS } from '#shared/telas'
import { Botao } from '../pecas/Botao'
import { Campo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { NomeDoNumero } from './NomeDoNumero'
import './cartao-dos-numeros.css'

type Props = { numeros: NumeroWhatsApp[]; onMudou: () => Promise<unknown> }

const NAO_ADICIONEI = 'Não consegui adicionar o número. Tente de novo.'
const NAO_REMOVI = 'Não consegui remover o número. Tente de novo.'

/** Aqui um número só ganha nome: o celular é vinculado na conversa dele. */
export function CartaoDosNumeros({ numeros, onMudou }: Props) {
  const [novo, setNovo] = useState('')
  const [erro, setErro] = useState<string>()
  const [ocupado, setOcupado] = useState(false)
  const lista = useRef<HTMLUListElement>(null)
  const semAdicionar = ocupado || novo.trim() === ''

  async function mudar(pedir: () => Promise<void>, seFalhar: string): Promise<void> {
    setOcupado(true)
    setErro(undefined)
    try {
      await pedir()
    } catch (falha) {
      console.error(`[numeros] ${seFalhar}`, falha)
      setErro(seFalhar)
    }
    await onMudou().finally(() => setOcupado(false))
  }
  const adicionar = () =>
    mudar(async () => {
      const resposta = await talvim.numeros.adicionar(novo.trim())
      if (resposta.ok) setNovo('')
      else setErro(resposta.erro)
    }, NAO_ADICIONEI)
  const remover = (slot: number) =>
    mudar(async () => {
      if (await talvim.numeros.remover(slot)) lista.current?.focus()
    }, NAO_REMOVI)

  return (
    <Cartao titulo="Seus números de WhatsApp" className="numeros">
      <p className="nota">
        Cada número tem a própria conversa no {TELAS.obreleiro} e as próprias Obrelas. A maioria das empresas
        só precisa de um. Se o WhatsApp bloquear um deles, você o remove e cadastra outro sem mexer no resto.
      </p>
      <ul ref={lista} aria-label="Números da empresa" tabIndex={-1} className="pouso">
        {numeros.map((numero) => (
          <li key={`${numero.slot} ${numero.criadoEm}`} className="numeros-linha">
            <NomeDoNumero numero={numero} onMudou={onMudou} />
            {numero.slot === SLOT_PADRAO ? (
              <span className="nota">principal — a conexão fica na conversa dele</span>
            ) : (
              <Botao
                className="link perigo"
                aria-label={`Remover ${numero.rotulo}`}
                travado={ocupado}
                fazer={() => remover(numero.slot)}
              >
                Remover
              </Botao>
            )}
          </li>
        ))}
      </ul>
      {numeros.length < TETO_NUMEROS_WHATSAPP && (
        <div className="numeros-linha">
          <Campo
            rotulo="Nome do novo número"
            rotuloOculto
            placeholder="Nome do novo número (ex.: Filial)"
            maxLength={TETO_DO_ROTULO}
            valor={novo}
            mudar={setNovo}
            onKeyDown={({ key }) => key === 'Enter' && !semAdicionar && adicionar()}
          />
          <Botao travado={semAdicionar} fazer={adicionar}>
            {ocupado ? 'Aguarde…' : 'Adicionar número'}
          </Botao>
        </div>
      )}
      {erro && (
        <p className="erro" role="alert">
          {erro}
        </p>
      )}
      {numeros.length > 1 && (
        <p className="nota">
          Depois de cadastrar, <strong>conecte o chip na conversa daquele número</strong>, no{' '}
          {TELAS.obreleiro} — é lá que aparece o QR Code. E escolha quais Obrelas atendem cada um em{' '}
          <strong>{TELAS.equipe}</strong>: por padrão elas ficam só no principal.
        </p>
      )}
    </Cartao>
  )
}
