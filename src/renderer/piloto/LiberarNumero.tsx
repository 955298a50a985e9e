import { type KeyboardEvent, useState } from 'react'
import { TETO_CARACTERES_APELIDO, TETO_CONTATOS_PILOTO } from '#shared/piloto'
import { MINIMO_DIGITOS, soDigitos } from '../formatos/digitos'
import { Botao } from '../pecas/Botao'
import { Campo } from '../pecas/Campo'
import { comContato, type DoPiloto, type Endereco } from './liberados'
import { QuemEscreveu } from './QuemEscreveu'

const LISTA_CHEIA = `A lista já tem ${TETO_CONTATOS_PILOTO} números — este modo é para testar com poucas pessoas.`
const FALTAM_DIGITOS = 'Escreva o número com o DDD.'

/** Os dois jeitos de pôr alguém na lista: digitando o número ou escolhendo entre os que escreveram. */
export function LiberarNumero({ config, ocupado, salvar, passes }: DoPiloto) {
  const [digitado, setDigitado] = useState('')
  const [apelido, setApelido] = useState('')
  const cheia = config.contatos.length >= TETO_CONTATOS_PILOTO
  const curto = soDigitos(digitado).length < MINIMO_DIGITOS
  const impedimento = (cheia && LISTA_CHEIA) || (curto && FALTAM_DIGITOS)
  const travado = ocupado || cheia || curto

  // Do que o WhatsApp mandou só entra o endereço: o nome é escrito por um estranho.
  function liberar({ numero, chatId }: Endereco): void {
    salvar(comContato(config, { numero, apelido: apelido.trim(), em: new Date().toISOString(), chatId }))
    setDigitado('')
    setApelido('')
  }
  const liberarDigitado = () => liberar({ numero: digitado, chatId: '' })
  const noEnter = ({ key }: KeyboardEvent) => key === 'Enter' && !travado && liberarDigitado()

  return (
    <>
      <div className="piloto-campos">
        <Campo
          rotulo="Número"
          etiqueta="com DDD"
          inputMode="tel"
          placeholder="11 98888-7777"
          valor={digitado}
          mudar={setDigitado}
          onKeyDown={noEnter}
        />
        <Campo
          rotulo="Apelido"
          etiqueta="seu, opcional"
          placeholder="a pessoa do teste"
          maxLength={TETO_CARACTERES_APELIDO}
          valor={apelido}
          mudar={setApelido}
          onKeyDown={noEnter}
        />
      </div>
      <div className="botoes">
        <Botao title={impedimento || 'Liberar este número'} travado={travado} fazer={liberarDigitado}>
          Liberar este número
        </Botao>
        <p className="nota">
          O de outro país começa com <strong>+</strong> e o código do país. Confira na lista o número inteiro:
          é ele que vale.
        </p>
      </div>
      {cheia && <p className="nota aviso">{LISTA_CHEIA}</p>}
      <QuemEscreveu contatos={config.contatos} {...{ cheia, ocupado, passes, liberar }} />
    </>
  )
}
