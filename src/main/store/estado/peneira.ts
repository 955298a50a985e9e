import { type Mapa, mapaVazio } from './estado'

/** Refaz um mapa de conversas com o que a regra devolve; `null` tira o registro. */
export function peneirar<Lido, Certo extends { chatId: string }>(
  mapa: Mapa<Lido>,
  regra: (valor: Lido, chave: string) => Certo | null,
  chaveCerta: (registro: Certo, chaveLida: string) => string = ({ chatId }) => chatId,
): { mapa: Mapa<Certo>; removidos: number } {
  const ficaram = mapaVazio<Certo>()
  let removidos = 0
  for (const [chave, valor] of Object.entries(mapa)) {
    const registro = regra(valor, chave)
    // Uma chave editada à mão com espaço ou maiúscula não seria mais achada.
    if (registro) ficaram[chaveCerta(registro, chave)] = registro
    else removidos++
  }
  return { mapa: ficaram, removidos }
}
