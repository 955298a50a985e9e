import { Rosto } from './Rosto'
import type { Tom } from './tons'
import './avatar.css'

// O catálogo escreve as cores em maiúsculas; outra grafia não é chave.
const POR_COR = new Map<string, Tom>([
  ['#E3DAFF', 'lilas'],
  ['#C9B8FF', 'lavanda'],
  ['#AE95FF', 'violeta'],
  ['#8B6CFF', 'marca'],
  ['#7451F2', 'uva'],
  ['#5E3BD6', 'ametista'],
])
const POR_PAPEL = new Map<string, Tom>([
  ['secretaria', 'marca'],
  ['sdr', 'violeta'],
  ['financeiro', 'uva'],
  ['social', 'lavanda'],
])

function avatarObrela(cor?: string, papel?: string): Tom {
  return POR_COR.get(cor ?? '') ?? POR_PAPEL.get(papel ?? '') ?? 'marca'
}

type Props = { obrela: { cor?: string; role?: string }; tamanho: number }

export function Avatar({ obrela, tamanho }: Props) {
  const tom = avatarObrela(obrela.cor, obrela.role)
  return (
    <span className="avatar" data-tom={tom} style={{ width: tamanho, height: tamanho }}>
      <Rosto tom={tom} />
    </span>
  )
}
