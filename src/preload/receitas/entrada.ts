import { rotuloDe } from './campos'
import { limpar, todos } from './elementos'

const DESAFIOS =
  'iframe[src*="captcha" i], iframe[src*="challenges.cloudflare" i], [class*="captcha" i], [id*="captcha" i]'
const PEDE_PROVA =
  /n[ãa]o (é|sou|seja) um rob[ôo]|verifi(car|cando|que) (se|que) voc[êe] é humano|digite os caracteres|captcha/i
const PEDE_LOGIN =
  /sess[ãa]o (\S+ )?(expirou|expirada|encerrada|finalizada|inv[áa]lida|caiu)|(fa[çc]a|efetue|realize) (o |o seu |seu )?login|(entre|acesse) (com |na |a )?(a )?sua conta|identifique-se|acesso restrito/i
/** O rótulo do campo em que se digita o que chegou no celular. */
const PEDE_CODIGO =
  /c[óo]digo .*(enviad|enviamos|mandamos|receb|sms|celular|e-?mail|aplicativo)|c[óo]digo de (verifica[çc][ãa]o|confirma[çc][ãa]o|acesso)|\btoken\b/i
const FORA_DO_AR =
  /em manuten[çc][ãa]o|fora do ar|(site|servi[çc]o|sistema) (temporariamente )?indispon[íi]vel|n[ãa]o (foi poss[íi]vel|conseguimos) (carregar|exibir|mostrar|obter|consultar|buscar)|erro ao (carregar|exibir|obter|consultar|buscar)/i
/** Uma página de entrada é curta; em uma comprida, o convite para entrar fica em um canto. */
const TEXTO_DE_UMA_ENTRADA = 1500

/** O que o site diz em vez de mostrar o resto, se é por isso que nada foi achado. */
export function oQueOSiteDiz(
  entrando: boolean,
): 'pede-prova' | 'pede-codigo' | 'pede-login' | 'fora-do-ar' | undefined {
  const texto = textoDaPagina()
  const curta = texto.length < TEXTO_DE_UMA_ENTRADA
  if (curta && (todos(DESAFIOS).some(ocupaEspaco) || PEDE_PROVA.test(texto))) return 'pede-prova'
  if (todos('input').some((campo) => ocupaEspaco(campo) && PEDE_CODIGO.test(rotuloDe(campo) ?? '')))
    return 'pede-codigo'
  if (entrando) return undefined
  const senhas = todos('input[type="password"]') as HTMLInputElement[]
  // Já digitada, o que falta é um botão da própria entrada.
  const vazias = senhas.filter((campo) => !campo.value && !campo.closest('header, nav, footer'))
  if (vazias.some(ocupaEspaco) || (curta && PEDE_LOGIN.test(texto))) return 'pede-login'
  return curta && FORA_DO_AR.test(texto) ? 'fora-do-ar' : undefined
}

export const estaForaDoAr = (): boolean => FORA_DO_AR.test(textoDaPagina())

// biome-ignore lint/performance/useDomNodeTextContent: o que está escondido não diz nada.
const textoDaPagina = (): string => limpar(document.body.innerText)

function ocupaEspaco(elemento: Element): boolean {
  const { width, height } = elemento.getBoundingClientRect()
  return elemento.checkVisibility({ visibilityProperty: true }) && width > 20 && height > 10
}
