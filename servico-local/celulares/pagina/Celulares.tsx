import { useState } from 'react'
import { TELAS } from '#shared/telas'
import { Mesa } from './Mesa'
import { Pareamento } from './Pareamento'
import { useCelulares } from './useCelulares'

export function Celulares() {
  const [contaEscolhida, escolherConta] = useState('')
  const { retrato, problema, fazer } = useCelulares(contaEscolhida)
  return (
    <main>
      <header className="topo">
        <div>
          <h1>Celulares de mentira</h1>
          <p>
            Faça o papel de quem escreve para a empresa. Nada daqui chega ao WhatsApp de verdade, e as
            conversas somem quando o Talvim fecha. O modelo daqui não pensa: a Obrela só repete a mensagem.
          </p>
        </div>
        {retrato && retrato.contas.length > 1 && (
          <label>
            Conta
            <select value={retrato.conta ?? ''} onChange={({ target }) => escolherConta(target.value)}>
              {retrato.contas.map(({ id, nome }) => (
                <option key={id} value={id}>
                  {nome}
                </option>
              ))}
            </select>
          </label>
        )}
      </header>
      {problema && (
        <p role="alert" className="aviso">
          {problema}
        </p>
      )}
      {retrato?.numeros.length === 0 && <PrimeirosPassos temConta={retrato.conta !== null} />}
      {retrato?.numeros.map(
        ({ slot, pareamento }) =>
          pareamento && <Pareamento key={pareamento.codigo} slot={slot} {...pareamento} fazer={fazer} />,
      )}
      {retrato && <Mesa key={retrato.conta} retrato={retrato} fazer={fazer} />}
    </main>
  )
}

function PrimeirosPassos({ temConta }: { temConta: boolean }) {
  return (
    <section className="cartao">
      <h2>Nenhum número conectado ainda</h2>
      <ol>
        {!temConta && <li>Crie uma conta na janela do Talvim.</li>}
        <li>No Talvim, abra o canal WhatsApp do {TELAS.obreleiro} e peça para conectar.</li>
        <li>O QR Code aparece aqui também: leia-o com um clique.</li>
        <li>Escreva como um cliente e veja a resposta chegar.</li>
      </ol>
    </section>
  )
}
