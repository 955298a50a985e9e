import { useState } from 'react'
import type { MarcaDaEmpresa, MemoriaEmpresa } from '#shared/empresa'
import { TELAS } from '#shared/telas'
import { EstadoDoSalvamento } from '../pecas/EstadoDoSalvamento'
import { Lido } from '../pecas/Lido'
import { useLeitura } from '../pecas/useLeitura'
import { useSalvamento } from '../pecas/useSalvamento'
import { DadosCadastrais } from './DadosCadastrais'
import { DiaADia } from './DiaADia'
import { assinatura, type DaFicha, FICHA_VAZIA, limpar } from './ficha'
import { RegrasGlobais } from './RegrasGlobais'
import { UsoDaFicha } from './UsoDaFicha'
import './empresa.css'

/** A ficha que toda Obrela lê. */
export function Empresa() {
  const leitura = useLeitura({ ler: talvim.empresa.obter, rastro: '[empresa] não consegui ler a ficha' })
  return (
    <section className="tela empresa">
      <h1>{TELAS.empresa}</h1>
      <Lido
        leitura={leitura}
        espera="Abrindo a ficha da sua empresa..."
        falha="Não consegui ler a ficha da sua empresa."
      >
        {(guardada) => <Ficha guardada={guardada ?? FICHA_VAZIA} />}
      </Lido>
    </section>
  )
}

function Ficha({ guardada }: { guardada: MemoriaEmpresa }) {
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
        Esta ficha é preenchida <strong>uma vez</strong> e lida por <strong>todas</strong> as Obrelas, desde a
        primeira mensagem. Toda Obrela que você contratar daqui para frente já começa sabendo o que está aqui
        — você não explica a empresa de novo a cada contratação.
      </p>
      <EstadoDoSalvamento sempreAVista andamento={salvamento.andamento} />
      <UsoDaFicha ficha={ficha} atualizadoEm={atualizadoEm} />
      <DiaADia ficha={ficha} mudar={mudar} />
      <RegrasGlobais ficha={ficha} mudar={mudar} />
      <DadosCadastrais ficha={ficha} mudar={mudar} mudarMarca={mudarMarca} />
      <footer className="nota">
        Salva automaticamente — pode sair da tela. As Obrelas passam a usar a ficha nova na próxima mensagem.
      </footer>
    </>
  )
}
