import { apara } from '#main/base/texto'
import { appEmpacotado } from '#main/plataforma/aplicativo'

type Ajuste = 'TALVIM_GOOGLE_CLIENT_ID' | 'TALVIM_GOOGLE_CLIENT_SECRET' | 'TALVIM_MICROSOFT_CLIENT_ID'

declare const __CLIENTES_DA_AGENDA__: Partial<Record<Ajuste, string>>

/** Como o Talvim se apresenta aos provedores. No aplicativo instalado vale só o que a construção gravou. */
export const ajusteDoCliente = (nome: Ajuste): string =>
  apara((appEmpacotado ? __CLIENTES_DA_AGENDA__ : process.env)[nome])
