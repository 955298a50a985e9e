import { ehRegistro } from '#main/base/texto'
import { chaveAtiva } from '#main/conta/conta'
import { obrelaDoDisco } from '#main/store/equipe/equipe'
import { type Ant, paraPapel } from '#shared/obrelas'
import { consultarServico } from './servico'

type ObrelaPublicada = Record<string, unknown> & { id: string; nome: string; papel: string }

/** `null` quer dizer que não sabemos o que está publicado; a lista vazia, que não há nada. */
export async function buscarCatalogo(): Promise<Ant[] | null> {
  if (chaveAtiva() === null) return null
  const resposta = await consultarServico({ caminho: '/obrelas' })
  if (!resposta.ok) return null
  const { obrelas } = resposta.valor
  // Uma só que falhe derruba a lista: pulada, ela passaria por uma Obrela que saiu do catálogo.
  if (Array.isArray(obrelas) && obrelas.every(estaInteira)) return obrelas.map(paraObrela)
  console.error('[catalogo] o Book veio sem a lista, ou com uma Obrela sem id, nome ou papel')
  return null
}

const estaInteira = (bruta: unknown): bruta is ObrelaPublicada =>
  ehRegistro(bruta) && [bruta.id, bruta.nome, bruta.papel].every((campo) => typeof campo === 'string')

/** Pelo mesmo conserto de quem vem do disco: um `escrever: "false"` liberaria a escrita. */
const paraObrela = (publicada: ObrelaPublicada): Ant =>
  obrelaDoDisco({
    id: publicada.id,
    name: publicada.nome,
    role: paraPapel(publicada.papel),
    papel: publicada.papel,
    avatar: `${publicada.id}.png`,
    tagline: publicada.tagline,
    skills: publicada.caracteristicas,
    prompt: publicada.prompt,
    modelo: publicada.modelo,
    modeloLeitura: publicada.modeloLeitura,
    cor: publicada.cor,
    permissoes: publicada.permissoes,
    status: 'pausada',
    hired: false,
    schedule: { days: [1, 2, 3, 4, 5], start: '08:00', end: '18:00', timezone: 'America/Sao_Paulo' },
  })
