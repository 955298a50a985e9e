// Roda em um processo só dele, como está: o outro lado, e a forma dos recados, ficam em `lancador.ts`.
import { spawn } from 'node:child_process'

const abertos = new Map()

if (!process.connected) process.exit()

// O Ctrl+C de um terminal chega a todos ao mesmo tempo, e quem decide quando os agentes terminam é o aplicativo.
for (const sinal of ['SIGINT', 'SIGBREAK', 'SIGTERM', 'SIGHUP']) process.on(sinal, () => {})

// O aplicativo acabou, nem que tenha sido morto: ninguém continua trabalhando sem ele.
process.on('disconnect', () => {
  for (const filho of abertos.values()) filho.kill('SIGKILL')
  process.exit()
})

process.on('message', ({ id, tipo, ...pedido }) => {
  if (tipo === 'abrir') abrir(id, pedido)
  else if (tipo === 'escrever') abertos.get(id)?.stdin?.write(pedido.dados)
  else if (tipo === 'fecharEntrada') abertos.get(id)?.stdin?.end()
  else abertos.get(id)?.kill(pedido.sinal)
})

function abrir(id, { programa, argumentos, cwd, env }) {
  const contar = (noticia) => process.send({ id, ...noticia }, () => {})
  // Um erro perde os campos dele no caminho.
  const falhou = (erro) => contar({ tipo: 'falhou', erro: { ...erro, message: erro.message } })
  try {
    const filho = spawn(programa, argumentos, { cwd, env, windowsHide: true })
    abertos.set(id, filho)
    filho.on('spawn', () => contar({ tipo: 'abriu', pid: filho.pid }))
    filho.on('error', falhou)
    filho.on('exit', (codigo, sinal) => contar({ tipo: 'saiu', codigo, sinal }))
    filho.on('close', () => {
      abertos.delete(id)
      contar({ tipo: 'fechou' })
    })
    // Sem quem o ouça, o erro de um só processo derrubaria todos.
    for (const ponta of filho.stdio) ponta?.on('error', () => {})
    for (const tipo of ['stdout', 'stderr']) filho[tipo]?.on('data', (dados) => contar({ tipo, dados }))
  } catch (erro) {
    falhou(erro)
    contar({ tipo: 'fechou' })
  }
}
