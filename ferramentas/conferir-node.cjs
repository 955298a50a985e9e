// Carregado antes de tudo, e escrito para qualquer Node: em um velho demais, nem os outros arquivos se leem.
const [maior, menor] = process.versions.node.split('.').map(Number)
const MENORES = { 20: 19, 22: 12 }

if (maior < 20 || maior === 21 || menor < MENORES[maior]) {
  console.error(
    `O Talvim precisa de um Node mais novo que o ${process.versions.node} deste computador: instale o Node 24, de https://nodejs.org, e repita o comando.`,
  )
  process.exit(1)
}
