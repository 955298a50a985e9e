import { SenhasDeSite } from '../cofre/SenhasDeSite'
import { Mudanca } from './Mudanca'
import { Navegacao } from './Navegacao'

export function AbaSeguranca() {
  return (
    <>
      <Navegacao />
      <Mudanca />
      <SenhasDeSite />
    </>
  )
}
