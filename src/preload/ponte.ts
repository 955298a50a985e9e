import { type ApiTalvim, montarApi, type Ouvir, type Pedir } from './api'

declare global {
  var talvim: ApiTalvim
  var __talvimPedir: Pedir | undefined
  var __talvimOuvir: Ouvir | undefined
}

const { __talvimPedir: pedir, __talvimOuvir: ouvir } = globalThis
if (pedir && ouvir) {
  // A página só alcança o processo principal pelos métodos da ponte.
  delete globalThis.__talvimPedir
  delete globalThis.__talvimOuvir
  Object.defineProperty(globalThis, 'talvim', { value: montarApi(pedir, ouvir), enumerable: true })
}
