import { chaveDoNome } from '#main/store/conversas/ids-de-canal'
import type { Ant } from '#shared/obrelas'
import { linhasDaTabela } from '#shared/tabela'

export type TrocaDeId = { de: string; para: string }
export type EquipeSincronizada = {
  ants: Ant[]
  /** O id mudou no catálogo, ou a repetida entrou na gêmea. */
  trocas: TrocaDeId[]
  repetidas: Ant[]
  sairam: Ant[]
}

/** Do que é do gestor, a ausência também é decisão dele. Sem a sua linha, um campo novo dele sumiria aqui. */
const DONO_DO_CAMPO: Record<keyof Ant, 'catalogo' | 'gestor'> = {
  id: 'catalogo',
  name: 'catalogo',
  role: 'catalogo',
  papel: 'catalogo',
  avatar: 'catalogo',
  tagline: 'catalogo',
  skills: 'catalogo',
  prompt: 'catalogo',
  modelo: 'catalogo',
  modeloLeitura: 'catalogo',
  cor: 'catalogo',
  permissoes: 'catalogo',
  hired: 'gestor',
  status: 'gestor',
  schedule: 'gestor',
  instrucoes: 'gestor',
  avisados: 'gestor',
  gruposCitados: 'gestor',
  apelido: 'gestor',
  memoriaDias: 'gestor',
  guardarWhatsAppDoGestor: 'gestor',
  apresentou: 'gestor',
  deixouClientes: 'gestor',
  jaFoiDaEquipe: 'gestor',
  acessoCliente: 'gestor',
  anexosParaClientes: 'gestor',
}

/** A equipe como o catálogo publicado a deixa; nada muda nos registros atuais. */
export function sincronizarEquipe(atuais: Ant[], catalogo: Ant[]): EquipeSincronizada {
  // Um item repetido viraria duas Obrelas com o mesmo id, e a contratação de uma sumiria com a outra.
  const itens = [
    ...new Map(catalogo.filter((item) => item.id.trim()).map((item) => [item.id, item])).values(),
  ]
  const publicados = new Set(itens.map((item) => item.id))
  const porId = new Map(atuais.map((ant) => [ant.id, ant]))
  const semItem = atuais.filter((ant) => !publicados.has(ant.id))

  const tomadas = new Set<Ant>()
  const trocas: TrocaDeId[] = []
  const novas = itens.map((item) => {
    const anterior = porId.get(item.id) ?? primeiraComNome(semItem, item.name, tomadas)
    if (!anterior) return { ...item }
    tomadas.add(anterior)
    if (anterior.id !== item.id) trocas.push({ de: anterior.id, para: item.id })
    return { ...item, ...camposDoGestor(anterior) }
  })

  const ficam: Ant[] = []
  const repetidas: Ant[] = []
  for (const ant of semItem) {
    if (tomadas.has(ant) || !ant.hired) continue
    const gemea = novas.find((nova) => chaveDoNome(nova.name) === chaveDoNome(ant.name))
    if (!gemea) {
      ficam.push(ant)
      continue
    }
    juntarNaGemea(gemea, ant)
    trocas.push({ de: ant.id, para: gemea.id })
    repetidas.push(ant)
  }

  const sairam = semItem.filter((ant) => !tomadas.has(ant) && !ant.hired)
  return { ants: [...novas, ...ficam], trocas, repetidas, sairam }
}

/** Só entre quem saiu do catálogo: senão alguém nunca contratada herdaria as ordens de uma colega. */
function primeiraComNome(semItem: Ant[], nome: string, tomadas: Set<Ant>): Ant | undefined {
  const primeira = semItem.find((ant) => chaveDoNome(ant.name) === chaveDoNome(nome))
  return primeira && !tomadas.has(primeira) ? primeira : undefined
}

function camposDoGestor(ant: Ant): Partial<Ant> {
  const doGestor = linhasDaTabela(DONO_DO_CAMPO).filter(([, dono]) => dono === 'gestor')
  return Object.fromEntries(doGestor.map(([campo]) => [campo, ant[campo]]))
}

function juntarNaGemea(gemea: Ant, repetida: Ant): void {
  gemea.hired = true
  if (!gemea.instrucoes?.trim() && repetida.instrucoes?.trim()) gemea.instrucoes = repetida.instrucoes
  gemea.avisados ??= repetida.avisados
  gemea.memoriaDias ??= repetida.memoriaDias
  gemea.guardarWhatsAppDoGestor ??= repetida.guardarWhatsAppDoGestor
  if (repetida.apresentou) gemea.apresentou = true
  gemea.acessoCliente ??= repetida.acessoCliente
  // A conversa em que ele os anexou também vai para ela.
  const anexos = [...(repetida.anexosParaClientes ?? []), ...(gemea.anexosParaClientes ?? [])]
  if (anexos.length > 0) gemea.anexosParaClientes = anexos
}
