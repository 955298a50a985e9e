import { useRef } from 'react'
import {
  LUGARES_DO_PARAMETRO,
  type LugarDoParametro,
  METODOS_DE_API,
  type ParametroDeEndpoint,
  TIPOS_DE_CREDENCIAL,
  type TipoDeCredencial,
} from '#shared/conexoes'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Campo, Escolha } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { Interruptor } from '../pecas/Interruptor'
import type { EmEdicao, RascunhoDaApi } from './rascunho'

const LUGARES: Record<LugarDoParametro, string> = {
  caminho: 'no endereço',
  consulta: 'depois do ?',
  corpo: 'no corpo',
}

const AUTENTICACOES: Record<TipoDeCredencial | 'nenhuma', string> = {
  nenhuma: 'Nenhuma (API aberta)',
  bearer: 'Token (Bearer)',
  basic: 'Usuário e senha (Basic)',
  cabecalho: 'Cabeçalho próprio',
}

const PARAMETRO_NOVO: ParametroDeEndpoint = {
  nome: '',
  grafia: '',
  onde: 'consulta',
  obrigatorio: false,
  descricao: '',
}

export function CamposDaApi({ dados: api, mudar }: EmEdicao<RascunhoDaApi>) {
  return (
    <>
      <div className="assunto embutido">
        <div className="editor-endereco">
          <Escolha
            rotulo="Método"
            valor={api.metodo}
            opcoes={METODOS_DE_API}
            rotular={String}
            mudar={(metodo) => mudar({ metodo })}
          />
          <Campo
            rotulo="Endereço"
            etiqueta="{parametro} onde entra valor"
            className="de-codigo"
            placeholder="https://api.suaempresa.com.br/v1/pacientes/{cpf}"
            valor={api.url}
            mudar={(url) => mudar({ url })}
          />
        </div>
        {/^http:\/\//i.test(api.url.trim()) && (
          <Caixa tom="aviso">
            <strong>http:// sem o "s"</strong>: a credencial e a resposta viajam sem criptografia pela rede.
            Se o sistema aceitar https, use https.
          </Caixa>
        )}
      </div>
      <Parametros dados={api} mudar={mudar} />
      <Autenticacao dados={api} mudar={mudar} />
    </>
  )
}

function Parametros({ dados: { parametros }, mudar }: EmEdicao<RascunhoDaApi>) {
  const adicionar = useRef<HTMLButtonElement>(null)

  function remover(posicao: number): void {
    adicionar.current?.focus()
    mudar({ parametros: parametros.toSpliced(posicao, 1) })
  }
  return (
    <Cartao embutido nivel={3} titulo="Parâmetros">
      <p className="nota">
        O que a Obrela preenche na hora. Ela escolhe valores; o endereço, o método e a credencial são montados
        pelo app. Escreva cada nome como o seu sistema escreve, com as mesmas maiúsculas.
      </p>
      {parametros.map((parametro, posicao) => (
        <LinhaDeParametro
          key={posicao}
          numero={posicao + 1}
          dados={parametro}
          mudar={(mudanca) => mudar({ parametros: parametros.with(posicao, { ...parametro, ...mudanca }) })}
          remover={() => remover(posicao)}
        />
      ))}
      <Botao ref={adicionar} fazer={() => mudar({ parametros: [...parametros, PARAMETRO_NOVO] })}>
        Adicionar parâmetro
      </Botao>
    </Cartao>
  )
}

type DaLinha = EmEdicao<ParametroDeEndpoint> & { numero: number; remover: () => void }

function LinhaDeParametro({ numero, dados: parametro, mudar, remover }: DaLinha) {
  return (
    <fieldset className="editor-parametro" aria-label={`Parâmetro ${numero}`}>
      <Campo
        rotuloOculto
        rotulo="Nome do parâmetro"
        className="de-codigo"
        placeholder="nome"
        autoFocus={parametro === PARAMETRO_NOVO}
        valor={parametro.grafia}
        mudar={(grafia) => mudar({ grafia })}
      />
      <Escolha
        rotuloOculto
        rotulo="Onde ele vai"
        valor={parametro.onde}
        opcoes={LUGARES_DO_PARAMETRO}
        rotular={(onde) => LUGARES[onde]}
        mudar={(onde) => mudar({ onde })}
      />
      <Campo
        rotuloOculto
        rotulo="O que ele é"
        className="editor-inteiro"
        placeholder="o que é (a Obrela lê isto)"
        valor={parametro.descricao}
        mudar={(descricao) => mudar({ descricao })}
      />
      <Interruptor
        rotulo="obrigatório"
        ligado={parametro.obrigatorio}
        mudar={(obrigatorio) => mudar({ obrigatorio })}
      />
      <Botao className="link perigo" fazer={remover}>
        Remover
      </Botao>
    </fieldset>
  )
}

function Autenticacao({ dados: { credencial }, mudar }: EmEdicao<RascunhoDaApi>) {
  return (
    <div className="assunto embutido editor-par">
      <Escolha
        rotulo="Autenticação"
        valor={credencial?.tipo ?? 'nenhuma'}
        opcoes={['nenhuma', ...TIPOS_DE_CREDENCIAL] as const}
        rotular={(tipo) => AUTENTICACOES[tipo]}
        mudar={(tipo) =>
          mudar({
            credencial: tipo === 'nenhuma' ? null : { usuario: '', cabecalho: '', ...credencial, tipo },
          })
        }
      />
      {credencial?.tipo === 'basic' && (
        <Campo
          rotulo="Usuário"
          className="de-codigo"
          valor={credencial.usuario}
          mudar={(usuario) => mudar({ credencial: { ...credencial, usuario } })}
        />
      )}
      {credencial?.tipo === 'cabecalho' && (
        <Campo
          rotulo="Nome do cabeçalho"
          className="de-codigo"
          placeholder="X-Api-Key"
          valor={credencial.cabecalho}
          mudar={(cabecalho) => mudar({ credencial: { ...credencial, cabecalho } })}
        />
      )}
    </div>
  )
}
