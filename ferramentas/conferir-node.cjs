// Carregado antes de tudo, e escrito para qualquer Node: em um velho demais, nem os outros arquivos se leem.
const [maior, menor, remendo] = process.versions.node.split('.').map(Number)
const MENORES = { 20: 19, 22: 12 }

// No Windows, estes dizem que apagaram um arquivo com acento no caminho, e ele continua lá.
const naoApaga =
  process.platform === 'win32' &&
  ((maior === 24 && (menor < 13 || (menor === 13 && remendo < 1))) || (maior === 25 && menor < 3))

if (maior < 20 || maior === 21 || menor < MENORES[maior]) {
  desistir(`O Talvim precisa de um Node mais novo que o ${process.versions.node} deste computador`)
} else if (naoApaga) {
  desistir(
    `No Windows, o Node ${process.versions.node} deste computador não apaga arquivos com acento no nome`,
  )
}

function desistir(porque) {
  console.error(`${porque}: instale o Node 24 mais recente, de https://nodejs.org, e repita o comando.`)
  process.exit(1)
}
