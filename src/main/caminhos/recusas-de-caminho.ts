import { TELAS } from '#shared/telas'
import { motivoNaoVerificado } from './caminho-nao-verificado'
import type { NaoVerificado } from './disco'

/** As frases de uma conferência de caminho; quem confere escolhe as dele. */
export type MoldeDeRecusa = {
  fora: (absoluto: string) => string
  proibido: (absoluto: string, motivo: string) => string
  naoVerificado: (absoluto: string, porque: NaoVerificado) => string
  link?: (absoluto: string) => string
}

type PastasDoAcesso = { pastasLeitura: string[]; pastasEscrita: string[]; pastasEntrega: string[] }

// O gestor lê nos relatórios a primeira frase delas: o que só interessa à Obrela vem depois.

export const moldeDeLeitura = (acesso: PastasDoAcesso): MoldeDeRecusa => ({
  fora: (arquivo) => foraDaLeitura(arquivo, acesso),
  proibido: (arquivo, motivo) =>
    `Não posso abrir ${arquivo}. ${motivo} Diga isso ao gestor com avisar_gestor e continue a tarefa sem esse arquivo.`,
  naoVerificado: (arquivo, porque) => `Não abri ${arquivo}. ${motivoNaoVerificado(porque, 'usar')}`,
})

export const moldeDeEscrita = (acesso: PastasDoAcesso): MoldeDeRecusa => ({
  fora: (arquivo) => foraDaEscrita(arquivo, acesso),
  proibido: (arquivo, motivo) =>
    `Não posso gravar em ${arquivo}. ${motivo} Use avisar_gestor para explicar ao gestor por que o arquivo não foi salvo.`,
  naoVerificado: (arquivo, porque) => `Não gravei em ${arquivo}. ${motivoNaoVerificado(porque, 'usar')}`,
})

export const moldeDeBusca = (acesso: PastasDoAcesso): MoldeDeRecusa => ({
  fora: (arquivo) => foraDaLeitura(arquivo, acesso),
  proibido: (arquivo, motivo) => `Não posso procurar em ${arquivo}. ${motivo}`,
  naoVerificado: (arquivo, porque) => `Não procurei em ${arquivo}. ${motivoNaoVerificado(porque, 'usar')}`,
})

export const listarPastas = (pastas: readonly string[]): string => pastas.join(' · ') || 'nenhuma'

function foraDaLeitura(arquivo: string, { pastasLeitura }: PastasDoAcesso): string {
  if (pastasLeitura.length === 0)
    return `Não posso abrir ${arquivo}: nenhuma pasta do computador está liberada. Você só alcança os arquivos que o gestor anexa na conversa. Use avisar_gestor para dizer qual pasta ele precisa liberar nos seus acessos, em "${TELAS.equipe}", e siga com o que dá para fazer sem ela.`
  return `Não posso abrir ${arquivo}: está fora das pastas liberadas. Elas são: ${listarPastas(pastasLeitura)}. Não tente variações do caminho nem outra pasta. Se o arquivo é necessário, use avisar_gestor dizendo exatamente qual pasta falta liberar nos seus acessos, em "${TELAS.equipe}".`
}

function foraDaEscrita(arquivo: string, { pastasEscrita, pastasEntrega }: PastasDoAcesso): string {
  const entrega = pastasEntrega.length
    ? `A sua pasta de entrega é ${listarPastas(pastasEntrega)} — é ali que vai o que VOCÊ produz (PDF, HTML, planilha, texto), e o gestor a abre pelo ${TELAS.obreleiro}. `
    : ''
  if (pastasEscrita.length === 0)
    return `Não posso gravar em ${arquivo}: nenhuma pasta sua está liberada como "ler e escrever". ${entrega}Entregue o conteúdo pronto aqui na conversa e use avisar_gestor pedindo que ele libere uma pasta com escrita nos seus acessos, em "${TELAS.equipe}". Nunca diga que salvou o arquivo.`
  return `Não posso gravar em ${arquivo}: só posso criar ou editar arquivo em ${listarPastas(pastasEscrita)}. ${entrega}Salve dentro de uma dessas pastas; se ele precisa ficar mesmo nesse outro lugar, use avisar_gestor pedindo a liberação dessa pasta como "ler e escrever".`
}

export const formatoDeCaminho = (bruto: string): string =>
  `Não entendi o caminho "${bruto}", então não fiz nada. Informe o caminho completo começando pela letra do disco (ex.: C:\\Empresa\\Financeiro\\nota.pdf). Não use "~" nem caminho relativo: eles apontam para a pasta pessoal do usuário, não para a pasta liberada para você.`

export const formaDeUnixRecusada = (bruto: string): string =>
  `Não usei "${bruto}" e não fiz nada: caminho no estilo "/c/pasta" (uma letra entre barras) não vale neste computador — dependendo da máquina ele aponta para lugares diferentes, e eu não adivinho qual. Escreva o caminho do Windows, com a letra do disco e barras invertidas (ex.: C:\\Empresa\\Financeiro\\nota.pdf) e chame a ferramenta de novo.`

export const nomeEnganosoRecusado = (caminho: string): string =>
  `Não usei ${caminho} e não fiz nada: uma parte desse caminho termina em ponto ou espaço, ou é nome de dispositivo do Windows (NUL, CON, AUX, PRN, COM1, LPT1…), e um nome assim não leva aonde parece. Escreva o caminho sem isso, ou escolha outro nome, e chame a ferramenta de novo.`

export const linkParaFora = (caminho: string): string =>
  `Não usei ${caminho}: esse caminho é um atalho (link ou junction) e o arquivo de verdade fica FORA das pastas liberadas. Não abri nem gravei nada e não tente chegar nele por outro caminho. Se ele é necessário, use avisar_gestor dizendo qual caminho você tentou e que ele aponta para fora das pastas liberadas.`
