import { limpar, todos } from './elementos'

const DESAFIOS =
  'iframe[src*="captcha" i], iframe[src*="challenges.cloudflare" i], [class*="captcha" i], [id*="captcha" i]'
const PEDE_PROVA =
  /n[ãa]o (é|sou|seja) um rob[ôo]|verifi(car|cando|que) (se|que) voc[êe] é humano|digite os caracteres|captcha/i
const PEDE_LOGIN =
  /sess[ãa]o (\S+ )?(expirou|expirada|encerrada|finalizada|inv[áa]lida|caiu)|(fa[çc]a|efetue|realize) (o |o seu |seu )?login|(entre|acesse) (com |na |a )?(a )?sua conta|identifique-se|acesso restrito/i
/** Uma página de entrada é curta; em uma comprida, o convite para entrar fica em um canto. */
const TEXTO_DE_UMA_ENTRADA = 1500

/** O que o site pede antes de mostrar o resto, se é por isso que nada foi achado. */
export function oQueOSitePede(entrando: boolean): 'pede-prova' | 'pede-login' | undefined {
  // biome-ignore lint/performance/useDomNodeTextContent: o que está escondido não pede nada.
  const texto = limpar(document.body.innerText)
  const curta = texto.length < TEXTO_DE_UMA_ENTRADA
  if (curta && (todos(DESAFIOS).some(estaAVista) || PEDE_PROVA.test(texto))) return 'pede-prova'
  if (entrando) return undefined
  const senhas = todos('input[type="password"]') as HTMLInputElement[]
  // Já digitada, o que falta é um botão da própria entrada.
  const vazias = senhas.filter((campo) => !campo.value && !campo.closest('header, nav, footer'))
  if (vazias.some(estaAVista) || (curta && PEDE_LOGIN.test(texto))) return 'pede-login'
  return undefined
}

function estaAVista(elemento: Element): boolean {
  const { width, height } = elemento.getBoundingClientRect()
  return elemento.checkVisibility({ visibilityProperty: true }) && width > 20 && height > 10
}
