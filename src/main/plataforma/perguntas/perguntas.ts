import type { Janela } from '#main/plataforma/janela/janela'
import { abrirDialogo } from './dialogos'
import { escapar } from './documento-do-dialogo'

type TipoDePergunta = 'pergunta' | 'aviso' | 'erro' | 'informacao'

export type Pergunta = {
  titulo?: string
  mensagem: string
  detalhe?: string
  tipo?: TipoDePergunta
  /** Na ordem em que aparecem; a resposta é a posição do escolhido. */
  botoes: string[]
  padrao: number
  /** A resposta de quem fecha a janela ou aperta Esc. */
  cancelar: number
  /** Sem dona, a pergunta não prende nenhuma janela. */
  dona?: Janela | undefined
}

const LARGURA = 480

const SINAIS: Record<TipoDePergunta, string> = { pergunta: '?', aviso: '!', erro: '×', informacao: 'i' }

export async function perguntar(pergunta: Pergunta): Promise<number> {
  const { titulo = 'Talvim', mensagem, detalhe = '', botoes, cancelar, dona } = pergunta
  try {
    const escolha = await abrirDialogo<number>({
      titulo,
      largura: LARGURA,
      altura: alturaProvavel(mensagem, detalhe),
      dona,
      desenhar: () => desenharPergunta(pergunta),
      agir: ({ nome, valor }) => {
        if (nome === 'cancelar') return { fim: cancelar }
        const posicao = Number(valor)
        return nome === 'responder' && botoes[posicao] !== undefined ? { fim: posicao } : undefined
      },
    })
    return escolha ?? cancelar
  } catch (erro) {
    // Uma pergunta que não apareceu não pode valer como um sim.
    console.error(`[perguntas] não consegui perguntar "${mensagem}":`, erro)
    return cancelar
  }
}

export async function caixaDeErro(titulo: string, detalhe: string): Promise<void> {
  await perguntar({ mensagem: titulo, detalhe, tipo: 'erro', botoes: ['Entendi'], padrao: 0, cancelar: 0 })
}

function desenharPergunta(pergunta: Pergunta): string {
  const { mensagem, detalhe, tipo = 'pergunta', botoes, padrao, cancelar } = pergunta
  // Pintado, o "Cancelar" que o Enter escolhe se passaria pelo sim.
  const pintado = [padrao, ...botoes.keys()].find((posicao) => posicao !== cancelar) ?? padrao
  const desenhados = botoes.map((texto, posicao) => {
    const marcas = `${posicao === pintado ? ' class="principal"' : ''}${posicao === padrao ? ' autofocus' : ''}`
    return `<button type="button" data-gesto="responder" data-valor="${posicao}"${marcas}>${escapar(texto)}</button>`
  })
  return `<main><div class="pergunta" role="alertdialog" aria-labelledby="mensagem"${detalhe ? ' aria-describedby="detalhe"' : ''}>
    <div class="alto">
      <div class="sinal" aria-hidden="true">${SINAIS[tipo]}</div>
      <div><h1 id="mensagem">${escapar(mensagem)}</h1>${detalhe ? `<p id="detalhe">${escapar(detalhe)}</p>` : ''}</div>
    </div>
    <div class="botoes">${desenhados.join('')}</div>
  </div></main>`
}

// A página acerta a altura ao abrir; perto da certa, o acerto não se vê.
function alturaProvavel(mensagem: string, detalhe: string): number {
  const linhas = (texto: string, porLinha: number) =>
    texto.split('\n').reduce((soma, linha) => soma + Math.max(1, Math.ceil(linha.length / porLinha)), 0)
  return 115 + linhas(mensagem, 42) * 22 + (detalhe ? 8 + linhas(detalhe, 54) * 21 : 0)
}
