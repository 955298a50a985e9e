import type { MarcaDaEmpresa } from '#shared/empresa'
import { Seta } from '../desenhos/Seta'
import { Campo, CampoLongo } from '../pecas/Campo'
import type { CampoCadastral, DaFicha } from './ficha'
import { IdentidadeVisual } from './IdentidadeVisual'

type Props = DaFicha & { mudarMarca: (campos: MarcaDaEmpresa) => void }

export function DadosCadastrais({ ficha, mudar, mudarMarca }: Props) {
  const ligadoA = (campo: CampoCadastral) => ({
    valor: ficha[campo] ?? '',
    mudar: (texto: string) => mudar({ [campo]: texto }),
  })
  return (
    <details className="cartao empresa-cadastrais">
      <summary>
        <Seta />
        <h2>Dados cadastrais</h2>
        <span className="nota">para quando um cliente pergunta</span>
      </summary>
      <div className="assunto">
        <div className="empresa-campos">
          <Campo rotulo="CNPJ" placeholder="00.000.000/0000-00" {...ligadoA('cnpj')} />
          <Campo rotulo="Fundada em" placeholder="Ex.: 2024" {...ligadoA('fundadaEm')} />
          <Campo rotulo="Fundador" placeholder="Quem fundou" {...ligadoA('fundador')} />
          <Campo rotulo="Site" placeholder="www.suaempresa.com.br" {...ligadoA('site')} />
        </div>
        <IdentidadeVisual marca={ficha.marca ?? {}} mudar={mudarMarca} />
        <div className="assunto embutido">
          <CampoLongo rotulo="Missão" rows={2} {...ligadoA('missao')} />
          <CampoLongo rotulo="Valores" rows={2} {...ligadoA('valores')} />
          <CampoLongo rotulo="Propósito" rows={2} {...ligadoA('proposito')} />
          <p className="nota">
            Escreva pouco nestes três: se a ficha ficar comprida demais, eles são os primeiros que as Obrelas
            deixam de ler.
          </p>
        </div>
      </div>
    </details>
  )
}
