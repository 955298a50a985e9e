import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { pastaDeTeste } from '#apoio/pasta'
import { Store } from '#main/store/store'
import { O_GESTOR } from '#shared/mensagens'

const em = pastaDeTeste(Date.parse('2026-03-10T15:00:00Z'))

const SENHA = 'a senha do cofre é 4471, e não conte a ninguém além da Rosa e do Zé'
const CORTADA = 'a senha do cofre é 4471, e não conte a ninguém'
const APAGADO = '[texto apagado]'

const dizer = (store: Store, id: string, text: string, anexos?: string[]) =>
  store.appendMessage({
    id,
    channelId: 'ziva',
    from: { ...O_GESTOR },
    text,
    createdAt: '2026-03-10T12:00:00Z',
    ...(anexos && { anexos }),
  })

const casos: [caso: string, apagada: string, registro: string, fica: string][] = [
  ['inteira', 'o cofre é 4471', 'Tarefa executada: "o cofre é 4471..."', `Tarefa executada: "${APAGADO}..."`],
  ['cortada', SENHA, `Tarefa executada: "${CORTADA}..."`, `Tarefa executada: "${APAGADO}..."`],
  ['cortada no fim da linha', SENHA, `Respondi você: ${CORTADA}`, `Respondi você: ${APAGADO}`],
  ['igual à marca', 'texto apagado', 'Pesquisou: «texto apagado»', `Pesquisou: «${APAGADO}»`],
  ['duas vezes', '4471', 'Pesquisou: «4471» e "4471"', `Pesquisou: «${APAGADO}» e "${APAGADO}"`],
  [
    'com anexo',
    'veja isto\n\n📎 17-senhas.pdf',
    'Tarefa executada: "veja isto\n\nO gestor anexou..."',
    `Tarefa executada: "${APAGADO}\n\nO gestor anexou..."`,
  ],
  ['curta, fora das aspas', 'Sim', 'Abriu 1 arquivo(s): Sim', 'Abriu 1 arquivo(s): Sim'],
  [
    'o começo de outro texto',
    'o cofre',
    'Tarefa executada: "o cofreiro vem..."',
    'Tarefa executada: "o cofreiro vem..."',
  ],
  [
    'que só começa igual',
    SENHA,
    'Tarefa executada: "a senha do wi-fi..."',
    'Tarefa executada: "a senha do wi-fi..."',
  ],
  [
    'que outra igual ainda diz',
    'bom dia, Ziva',
    'Tarefa executada: "bom dia, Ziva..."',
    'Tarefa executada: "bom dia, Ziva..."',
  ],
]
for (const [caso, apagada, registro, fica] of casos) {
  test(`o registro que cita a mensagem apagada: ${caso}`, () => {
    const store = new Store(em)
    dizer(store, 'outra', 'bom dia, Ziva')
    dizer(store, 'apagada', apagada)
    store.relatar('ziva', 'tarefa-concluida', 'ninguem', registro, { detail: registro })
    store.deleteMessage('apagada')
    // A tarefa que ainda andava registra depois.
    store.relatar('ziva', 'tarefa-concluida', 'ninguem', registro)
    expect(store.state.logs).toMatchObject([{ summary: fica, detail: fica }, { summary: fica }])
  })
}

test('o que o registro citava sai do arquivo e da cópia na hora, com o nome do anexo', () => {
  const store = new Store(em)
  dizer(store, '1', `${SENHA}\n\n📎 17-senhas.pdf`, ['/anexos/17-senhas.pdf'])
  store.relatar('ziva', 'tarefa-concluida', 'ninguem', `Tarefa executada: "${CORTADA}..."`)
  store.relatar('ziva', 'arquivo-lido', 'ninguem', 'Abriu 1 arquivo(s): 17-senhas.pdf', {
    detail: '/anexos/17-senhas.pdf',
  })
  store.gravarAgora()
  store.deleteMessage('1')
  for (const arquivo of [store.file, `${store.file}.bak`])
    expect(readFileSync(arquivo, 'utf8')).not.toMatch(/4471|senhas/)
  expect(store.state.logs).toHaveLength(2)
})
