import { SenhasDeSite } from '../cofre/SenhasDeSite'
import { Navegacao } from './Navegacao'

export function AbaSeguranca() {
  return (
    <>
      <Navegacao />
      <SenhasDeSite />
    </>
  )
}
