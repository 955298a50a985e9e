import { mkdirSync, mkdtempSync, realpathSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { pastaAnexos, pastaRecebidos, pastasNossasNoUserData } from '#main/conta/conta'
import { ambienteDaqui, caminhosDaqui } from '#main/plataforma/caminhos/caminhos'
import { verificarCaminho } from './caminho-real'
import { chaveTexto } from './caminhos'
import { conferirCaminho, criarBases } from './caminhos-da-ferramenta'
import { estaMaquina, type Maquina, novaMaquina } from './maquina'
import { moldeDeEscrita } from './recusas-de-caminho'

let raiz: string
let liberada: string
let vizinha: string
let maquina: Maquina

beforeEach(() => {
  raiz = realpathSync(mkdtempSync(join(tmpdir(), 'caminhos-')))
  liberada = join(raiz, 'empresa')
  vizinha = join(raiz, 'empresa-particular')
  for (const pasta of [liberada, vizinha]) mkdirSync(pasta)
  writeFileSync(join(liberada, 'nota.txt'), 'nota')
  writeFileSync(join(vizinha, 'segredo.txt'), 'segredo')
  vi.stubEnv('XDG_CONFIG_HOME', join(raiz, 'dados'))
  maquina = novaMaquina(caminhosDaqui, ambienteDaqui, estaMaquina.aondeLeva)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  rmSync(raiz, { recursive: true, force: true })
})

const conferir = (bruto: string, pastas = [liberada], bases = criarBases(pastaAnexos(), maquina)) =>
  conferirCaminho(
    bruto,
    pastas,
    pastaAnexos(),
    bases,
    moldeDeEscrita({ pastasLeitura: pastas, pastasEscrita: pastas, pastasEntrega: [] }),
  )

test('o arquivo da pasta liberada passa, e o que ainda não existe também', async () => {
  for (const nome of ['nota.txt', 'nova/planilha.csv'])
    expect(await conferir(join(liberada, nome))).toEqual({
      ok: true,
      abs: join(liberada, nome),
      chave: chaveTexto(join(liberada, nome)),
    })
})

const ataques: [caso: string, caminho: () => string, frase: string][] = [
  [
    'volta para fora com ".."',
    () => `${liberada}/../empresa-particular/segredo.txt`,
    'só posso criar ou editar',
  ],
  ['pasta vizinha com o mesmo começo', () => join(vizinha, 'segredo.txt'), 'só posso criar ou editar'],
  ['atalho de pasta para fora', () => join(liberada, 'atalho', 'segredo.txt'), 'FORA das pastas'],
  ['atalho de arquivo para fora', () => join(liberada, 'arquivo.txt'), 'FORA das pastas'],
  ['atalho quebrado, que criaria o arquivo lá fora', () => join(liberada, 'quebrado.txt'), 'Não gravei em'],
  ['atalho com um espaço no fim do nome', () => `${liberada}/notas /`, 'Não entendi o caminho'],
  ['atalho que dá voltas', () => join(liberada, 'volta', 'x.txt'), 'Não gravei em'],
  ['atalho para o sistema', () => join(liberada, 'sistema', 'passwd'), 'dos programas instalados'],
  ['chaves de acesso pelo nome, em maiúsculas', () => join(liberada, '.SSH', 'id_rsa'), 'chaves de acesso'],
  ['senhas do git', () => join(liberada, 'site', '.git-credentials'), 'chaves de acesso'],
  ['perfil de navegador', () => join(homedir(), '.mozilla', 'firefox', 'x'), 'Não posso gravar em'],
  ['cópia de um perfil de navegador', () => join(liberada, 'Google-Chrome', 'Default'), 'de um navegador'],
  ['pasta pessoal', () => '~', 'pasta pessoal inteira'],
  ['dados do aplicativo', () => join(raiz, 'dados', 'Talvim', 'conta-ativa.json'), 'dados dos aplicativos'],
  ['dispositivo', () => '/dev/sda', 'dos programas instalados'],
  ['raiz do disco', () => '/', 'raiz do disco'],
  ['nome com um caractere nulo', () => `${liberada}/a.txt\0.png`, 'Não entendi o caminho'],
]
test.skipIf(process.platform === 'win32').each(ataques)('recusa: %s', async (_caso, caminho, frase) => {
  symlinkSync(vizinha, join(liberada, 'atalho'))
  symlinkSync(join(vizinha, 'segredo.txt'), join(liberada, 'arquivo.txt'))
  symlinkSync(join(vizinha, 'ainda-nao-existe.txt'), join(liberada, 'quebrado.txt'))
  symlinkSync(join(liberada, 'volta'), join(liberada, 'volta'))
  symlinkSync(vizinha, join(liberada, 'notas '))
  symlinkSync('/etc', join(liberada, 'sistema'))
  expect(await conferir(caminho())).toEqual({ ok: false, recusa: expect.stringContaining(frase) })
})

describe('a pasta liberada virou atalho depois', () => {
  const trocarPorAtalho = () => {
    renameSync(liberada, join(raiz, 'guardada'))
    symlinkSync(vizinha, liberada, 'junction')
  }

  test('já usada na mesma tarefa', async () => {
    const bases = criarBases(pastaAnexos(), maquina)
    expect(await conferir(join(liberada, 'nota.txt'), [liberada], bases)).toMatchObject({ ok: true })
    trocarPorAtalho()
    expect(await conferir(join(liberada, 'segredo.txt'), [liberada], bases)).toMatchObject({ ok: false })
  })

  test('só liberada pelo gestor, e usada pela primeira vez agora', async () => {
    expect(await verificarCaminho(liberada, 'liberar', maquina)).toBeNull()
    trocarPorAtalho()
    expect(await conferir(join(liberada, 'segredo.txt'))).toMatchObject({ ok: false })
    // Liberar de novo é a decisão do gestor sobre o lugar novo.
    expect(await verificarCaminho(liberada, 'liberar', maquina)).toBeNull()
    expect(await conferir(join(liberada, 'segredo.txt'))).toMatchObject({ ok: true })
  })
})

test('os arquivos recebidos abrem, mesmo com os dados do aplicativo atrás de um atalho', async () => {
  mkdirSync(join(raiz, 'outro-disco'))
  symlinkSync(join(raiz, 'outro-disco'), join(raiz, 'dados'), 'junction')
  const recebido = join(pastaRecebidos(), 'pedido.pdf')
  mkdirSync(pastaRecebidos(), { recursive: true })
  writeFileSync(recebido, 'pdf')
  expect(await conferir(recebido, pastasNossasNoUserData())).toMatchObject({ ok: true, abs: recebido })
  expect(await conferir(recebido)).toMatchObject({ ok: false })
})
