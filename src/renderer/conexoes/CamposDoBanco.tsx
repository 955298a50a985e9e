/*
 * Renders the connection fields of a database draft as controlled inputs. Values come from the
 * draft and edits leave through mudar, so nothing is stored here.
 */
import { type DadosDoBanco, DIALETOS, type Dialeto } from '#shared/conexoes'
import { CONTROLES } from '#shared/telas'
import { soDigitos } from '../formatos/digitos'
import { Campo, Escolha } from '../pecas/Campo'
import { Interruptor } from '../pecas/Interruptor'
import { comMotor, type EmEdicao } from './rascunho'

/**
 * Typing this as a Record over Dialeto makes the compiler demand a label as soon as a dialect is
 * added, and the select looks its labels up here.
 */
const MOTORES: Record<Dialeto, string> = {
  postgres: 'PostgreSQL',
  mysql: 'MySQL / MariaDB',
  sqlserver: 'SQL Server',
}

/**
 * Most fields send a patch with just their own key, but a change of engine passes the whole block
 * through comMotor, which needs the current values to build its patch. The port is a number in the
 * draft and text in the input: 0 is shown as an empty field, and an emptied field becomes
 * Number(''), which is 0 again. So 0 means "not filled in" here, and without the || '' the user
 * would see a zero that can't be cleared.
 */
export function CamposDoBanco({ dados: banco, mudar }: EmEdicao<DadosDoBanco>) {
  return (
    <div className="assunto embutido">
      <div className="editor-servidor">
        <Escolha
          rotulo="Banco"
          valor={banco.motor}
          opcoes={DIALETOS}
          rotular={(motor) => MOTORES[motor]}
          mudar={(motor) => mudar(comMotor(banco, motor))}
        />
        <Campo
          rotulo="Host"
          className="de-codigo"
          placeholder="db.suaempresa.com.br"
          valor={banco.host}
          mudar={(host) => mudar({ host })}
        />
        <Campo
          rotulo="Porta"
          className="de-codigo"
          inputMode="numeric"
          valor={String(banco.porta || '')}
          mudar={(porta) => mudar({ porta: Number(soDigitos(porta)) })}
        />
      </div>
      <div className="editor-par">
        <Campo
          rotulo="Base"
          className="de-codigo"
          placeholder="ex.: clinica"
          valor={banco.base}
          mudar={(base) => mudar({ base })}
        />
        <Campo
          rotulo="Usuário"
          className="de-codigo"
          placeholder="ex.: talvim_leitura"
          valor={banco.usuario}
          mudar={(usuario) => mudar({ usuario })}
        />
      </div>
      <p className="nota">
        O ideal é um usuário do banco <strong>só de leitura</strong>, criado para isto. Assim, nem um erro
        nosso altera os seus dados.
      </p>
      <Interruptor
        rotulo={CONTROLES.confiarNoCertificado}
        ajuda="necessário na maioria dos SQL Server"
        ligado={banco.confiarNoCertificado}
        mudar={(confiarNoCertificado) => mudar({ confiarNoCertificado })}
      />
      <p className="nota">
        Marque se ao testar aparecer que o certificado não pôde ser verificado. É o caso normal de banco
        instalado na rede da empresa, que gera um certificado próprio. A ligação continua criptografada; o que
        deixa de existir é a prova de que o servidor do outro lado é mesmo o seu. Não marque em banco que fica
        na internet.
      </p>
    </div>
  )
}
