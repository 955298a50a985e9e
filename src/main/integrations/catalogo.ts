import { cabecalhosApi, getApiUrl } from '#main/conta/configuracao'
import { chaveAtiva } from '#main/conta/conta'
import { type Ant, paraPapel } from '#shared/obrelas'

type ObrelaPublicada = {
  id: string
  nome: string
  papel: string
  tagline: string
  caracteristicas: string[]
} & Pick<Ant, 'prompt' | 'modelo' | 'modeloLeitura' | 'cor' | 'permissoes'>

/** `null` quer dizer que não sabemos o que está publicado; a lista vazia, que não há nada. */
export async function buscarCatalogo(): Promise<Ant[] | null> {
  if (chaveAtiva() === null) return null
  try {
    const resposta = await fetch(`${getApiUrl()}/obrelas`, { headers: cabecalhosApi() })
    if (!resposta.ok) return null
    const { obrelas } = (await resposta.json()) as { obrelas: ObrelaPublicada[] }
    return obrelas.every(estaInteira) ? obrelas.map(paraObrela) : null
  } catch {
    return null
  }
}

// Uma só que falhe derruba a lista: pulada, ela passaria por uma Obrela que saiu do catálogo.
const estaInteira = ({ id, nome, papel }: ObrelaPublicada): boolean =>
  [id, nome, papel].every((campo) => typeof campo === 'string')

const paraObrela = (publicada: ObrelaPublicada): Ant => ({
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
