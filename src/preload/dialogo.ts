// Dentro da página de um diálogo: só leva os gestos ao processo principal e mostra o desenho que ele devolve.
import type { Gesto } from '#shared/scripts-das-paginas'

type Teclas = Partial<Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>>

let ocupado = false
/** De onde o Shift estende a escolha, na lista que aceita várias. */
let ancora: HTMLElement | undefined

const lista = () => document.querySelector('[role="listbox"]')
const opcoes = () => [...document.querySelectorAll<HTMLElement>('[role="option"]')]
const apontada = () => document.getElementById(lista()?.getAttribute('aria-activedescendant') ?? '')

addEventListener('click', (evento) => {
  const alvo = evento.target as Element
  const opcao = alvo.closest<HTMLElement>('[role="option"]')
  if (opcao) escolher(opcao, evento)
  const botao = alvo.closest<HTMLElement>('button[data-gesto]')
  if (botao) void agir(botao.dataset.gesto, botao.dataset.valor)
})
addEventListener('dblclick', (evento) => {
  const opcao = (evento.target as Element).closest<HTMLElement>('[role="option"]')
  if (opcao) void agir('abrir', opcao.dataset.valor)
})
addEventListener('change', (evento) => {
  if ((evento.target as Element).matches('select')) void agir('filtrar')
})
addEventListener('keydown', (evento) => {
  const alvo = evento.target as HTMLElement
  if (evento.key === 'Escape') void agir('cancelar')
  else if (evento.key === 'Enter' && alvo.matches('input')) void agir(alvo.dataset.gesto)
  else if (alvo.matches('[role="listbox"]')) andarNaLista(evento)
  else if (alvo.matches('.pergunta button')) andarNosBotoes(alvo, evento.key)
})
comecar()

async function agir(nome = '', valor = ''): Promise<void> {
  if (ocupado) return
  ocupado = true
  const campos = [...document.querySelectorAll<HTMLInputElement | HTMLSelectElement>('input, select')]
  const gesto: Gesto = {
    nome,
    valor,
    campos: Object.fromEntries(campos.map((campo) => [campo.name, campo.value])),
    escolhidos: opcoes()
      .filter((opcao) => opcao.ariaSelected === 'true')
      .map((opcao) => opcao.dataset.valor ?? ''),
  }
  try {
    const resposta = await fetch('', { method: 'POST', body: JSON.stringify(gesto) })
    document.body.innerHTML = await resposta.text()
    comecar()
  } finally {
    ocupado = false
  }
}

function comecar(): void {
  document.querySelector<HTMLElement>('[autofocus]')?.focus()
  document.querySelector('.trilha')?.scrollTo(9999, 0)
  const pergunta = document.querySelector<HTMLElement>('.pergunta')
  if (!pergunta) return
  const moldura = outerHeight - innerHeight
  resizeTo(outerWidth, Math.min(screen.availHeight, pergunta.offsetHeight + moldura))
}

function escolher(opcao: HTMLElement | undefined, { shiftKey, ctrlKey, metaKey }: Teclas = {}): void {
  if (!opcao) return
  const varias = lista()?.ariaMultiSelectable === 'true'
  if (!(varias && shiftKey && ancora?.isConnected)) ancora = opcao
  const todas = opcoes()
  const pontas = [todas.indexOf(ancora), todas.indexOf(opcao)]
  const [de, ate] = [Math.min(...pontas), Math.max(...pontas)]
  if (varias && (ctrlKey || metaKey)) opcao.ariaSelected = String(opcao.ariaSelected !== 'true')
  else for (const [i, outra] of todas.entries()) outra.ariaSelected = String(de <= i && i <= ate)
  opcao.scrollIntoView({ block: 'nearest' })
  lista()?.setAttribute('aria-activedescendant', opcao.id)
  const nome = document.querySelector<HTMLInputElement>('input[name="nome"]')
  if (nome && opcao.dataset.nome) nome.value = opcao.dataset.nome
}

function andarNaLista(evento: KeyboardEvent): void {
  const { key } = evento
  const todas = opcoes()
  const atual = apontada()
  const onde = atual ? todas.indexOf(atual) : -1
  const destinos = new Map([
    ['ArrowDown', onde + 1],
    ['ArrowUp', Math.max(0, onde - 1)],
    ['Home', 0],
    ['End', todas.length - 1],
  ])
  const destino = destinos.get(key)
  if (destino !== undefined) {
    evento.preventDefault()
    escolher(todas[destino], evento)
  } else if (key === 'Enter' && atual) void agir('abrir', atual.dataset.valor)
  else if (key === 'Backspace') void agir('subir')
  else if (key.length === 1 && !evento.ctrlKey) {
    const comeca = (opcao: HTMLElement) =>
      opcao.textContent.trim().toLowerCase().startsWith(key.toLowerCase())
    escolher(todas.slice(onde + 1).find(comeca) ?? todas.find(comeca))
  }
}

function andarNosBotoes(botao: HTMLElement, tecla: string): void {
  const vizinho =
    tecla === 'ArrowLeft'
      ? botao.previousElementSibling
      : tecla === 'ArrowRight'
        ? botao.nextElementSibling
        : null
  if (vizinho instanceof HTMLElement) vizinho.focus()
}
