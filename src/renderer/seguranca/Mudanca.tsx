import { useState } from 'react'
import {
  emMegas,
  MINIMO_DA_SENHA,
  type MudancaRestaurada,
  type MudancaSalva,
  quantosArquivos,
} from '#shared/mudanca'
import { AntLoader } from '../desenhos/AntLoader'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Campo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { Interruptor } from '../pecas/Interruptor'
import { useMudanca } from './useMudanca'
import './mudanca.css'

export function Mudanca() {
  const { tamanho, senha, setSenha, recado, emCurso, travado, pedir } = useMudanca()
  const [aVista, mostrar] = useState(false)
  return (
    <Cartao titulo="Mudar de computador" className="mudanca">
      <p className="nota">
        Salva em um arquivo o que você montou aqui: a equipe, as conversas, as ordens, as automações, as
        conexões e o que as Obrelas fizeram. Leve o arquivo para o outro computador e continue de onde parou.
        {tamanho.valor && (
          <>
            {' '}
            Hoje isso dá <strong>{quantosArquivos(tamanho.valor.arquivos)}</strong> (
            {emMegas(tamanho.valor.bytes)} MB).
          </>
        )}
        {tamanho.falhou && ' Não consegui medir quanto isso dá hoje.'}
      </p>
      <Campo
        rotulo="Senha do arquivo"
        className="mudanca-senha"
        type={aVista ? 'text' : 'password'}
        spellCheck={false}
        autoComplete="new-password"
        placeholder={`mínimo ${MINIMO_DA_SENHA} caracteres`}
        valor={senha}
        mudar={setSenha}
      />
      {/* Um erro de digitação só apareceria no outro computador. */}
      <Interruptor rotulo="Mostrar a senha" ligado={aVista} mudar={mostrar} />
      <p className="nota">
        <strong>Sem esta senha ninguém abre o arquivo, nem nós.</strong> Ele leva as suas conversas e as
        senhas das suas conexões: guarde o arquivo e a senha em lugares diferentes. Se você a esquecer, não há
        como recuperar o conteúdo.
      </p>
      <p className="nota">
        <strong>Não apague nada daqui antes de conferir lá.</strong> Não vão na mudança as senhas de site, a
        ligação com a agenda, os grupos guardados, o que você mandou às Obrelas pelo WhatsApp nem os arquivos
        das suas próprias pastas. <strong>Depois de restaurar lá, feche o Talvim aqui</strong>: com os dois
        abertos, cada cliente recebe duas respostas.
      </p>
      <div className="botoes">
        <Botao className="botao primario" travado={travado} fazer={() => pedir('exportar')}>
          💾 Salvar a minha mudança
        </Botao>
        <Botao travado={travado} fazer={() => pedir('importar')}>
          📥 Restaurar de um arquivo
        </Botao>
        {emCurso && (
          <AntLoader label={emCurso === 'exportar' ? 'Salvando a mudança...' : 'Restaurando a mudança...'} />
        )}
      </div>
      {recado && (
        <Caixa key={recado.mensagem} tom={tomDo(recado)} aVista>
          {recado.mensagem}
        </Caixa>
      )}
    </Cartao>
  )
}

function tomDo(recado: MudancaSalva | MudancaRestaurada) {
  if (!recado.ok) return 'erro'
  return recado.incompleta ? 'aviso' : 'sucesso'
}
