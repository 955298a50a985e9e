import { useState } from 'react'
import { type MarcaDaEmpresa, type MemoriaEmpresa, TETO_TOKENS_EMPRESA } from '#shared/empresa'
import { TELAS } from '#shared/telas'
import { formatarQuando } from '../formatos/tempo'
import { Caixa } from '../pecas/Caixa'
import { EstadoDoSalvamento } from '../pecas/EstadoDoSalvamento'
import { Lido } from '../pecas/Lido'
import { useLeitura } from '../pecas/useLeitura'
import { useSalvamento } from '../pecas/useSalvamento'
import { DadosCadastrais } from './DadosCadastrais'
import { DiaADia } from './DiaADia'
import { assinatura, type DaFicha, FICHA_VAZIA, limpar, tokensDaFicha } from './ficha'
import { RegrasGlobais } from './RegrasGlobais'
import './empresa.css'

/** A ficha que toda Obrela lê. */
export function Empresa({ cliente }: { cliente: string }) {
  const leitura = useLeitura({ ler: talvim.empresa.obter, rastro: '[empresa] não consegui ler a ficha' })
  return (
    <section className="tela empresa">
      <h1>{TELAS.empresa}</h1>
      <Lido
        leitura={leitura}
        espera="Abrindo a ficha da sua empresa..."
        falha="Não consegui ler a ficha da sua empresa."
      >
        {(guardada) => <Ficha guardada={guardada ?? FICHA_VAZIA} cliente={cliente} />}
      </Lido>
    </section>
  )
}

function Ficha({ guardada, cliente }: { guardada: MemoriaEmpresa; cliente: string }) {
  const [atualizadoEm, setAtualizadoEm] = useState(guardada.atualizadoEm)
  const salvamento = useSalvamento({
    chave: 'empresa',
    oQue: 'a ficha da empresa',
    guardado: guardada,
    assinar: assinatura,
    salvar: async (digitada) => setAtualizadoEm((await talvim.empresa.salvar(limpar(digitada))).atualizadoEm),
  })
  const ficha = salvamento.valor
  const mudar: DaFicha['mudar'] = (campos) => salvamento.mudar((atual) => ({ ...atual, ...campos }))
  const mudarMarca = (campos: MarcaDaEmpresa) =>
    salvamento.mudar((atual) => ({ ...atual, marca: { ...atual.marca, ...campos } }))

  return (
    <>
      <p className="introducao">
        Conte aqui da sua empresa <strong>uma vez</strong>: todas as Obrelas leem esta ficha, também as que
        você contratar depois. Comece pelo nome; o resto pode ficar para outro dia.
      </p>
      <EstadoDoSalvamento sempreAVista andamento={salvamento.andamento} />
      {tokensDaFicha(ficha) > TETO_TOKENS_EMPRESA && <FichaComprida />}
      <DiaADia ficha={ficha} mudar={mudar} cliente={cliente} />
      <RegrasGlobais ficha={ficha} mudar={mudar} />
      <DadosCadastrais ficha={ficha} mudar={mudar} mudarMarca={mudarMarca} />
      <footer className="nota">
        Tudo aqui é salvo enquanto você escreve, e as Obrelas já usam a ficha nova na próxima mensagem.
        {atualizadoEm && ` Última mudança em ${formatarQuando(atualizadoEm)}.`}
      </footer>
    </>
  )
}

const FichaComprida = () => (
  <Caixa tom="aviso" titulo="A ficha ficou comprida demais, e as Obrelas não leem tudo.">
    Elas deixam de ler primeiro os <strong>dados cadastrais</strong>, como a missão e o CNPJ. Encurte-os antes
    de mexer no tom de voz ou nas pessoas.
  </Caixa>
)
