import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { build, loadEnv } from 'vite'
import { RAIZ } from './ambiente.mjs'

/** O que o processo principal põe dentro das páginas: cada um em um arquivo só, que ele lê como texto. */
const SCRIPTS_DAS_PAGINAS = {
  preload: 'src/preload/ponte.ts',
  janela: 'src/preload/janela/index.ts',
  dialogo: 'src/preload/dialogo.ts',
  sites: 'src/preload/sites.ts',
  papel: 'src/preload/papel/index.ts',
  receitas: 'src/preload/receitas/index.ts',
}

/** Em um computador lento, a construção encheria o terminal com o tempo de cada parte dela, em inglês. */
const checks = { bundlerTimings: false }
/** O aplicativo vem do disco: o tamanho de um pedaço só interessa a quem o baixaria. */
const chunkSizeWarningLimit = Number.POSITIVE_INFINITY

export async function construirTudo({ instalado = false } = {}) {
  // No Windows, um antivírus ou o OneDrive segura por um instante o que foi construído antes.
  rmSync(join(RAIZ, 'dist'), { recursive: true, force: true, maxRetries: 10 })
  await Promise.all([
    construirPagina(),
    ...Object.entries(SCRIPTS_DAS_PAGINAS).map(construirScript),
    construirCelulares(),
    construirProcesso(instalado),
  ])
}

function construirPagina() {
  return build({
    configFile: join(RAIZ, 'vite.config.ts'),
    root: join(RAIZ, 'src/renderer'),
    logLevel: 'warn',
    build: { chunkSizeWarningLimit, rollupOptions: { checks } },
  })
}

function construirScript([nome, entry]) {
  return build({
    configFile: false,
    root: RAIZ,
    publicDir: false,
    logLevel: 'warn',
    build: {
      outDir: 'dist',
      emptyOutDir: false,
      lib: { entry, formats: ['iife'], name: `${nome}DoTalvim`, fileName: () => `${nome}.js` },
      rollupOptions: { checks },
    },
  })
}

function construirCelulares() {
  return build({
    configFile: false,
    root: join(RAIZ, 'servico-local/celulares/pagina'),
    base: './',
    logLevel: 'warn',
    plugins: [react()],
    build: {
      outDir: join(RAIZ, 'dist/celulares'),
      emptyOutDir: true,
      rollupOptions: { checks, output: { entryFileNames: 'pagina.js', assetFileNames: 'pagina[extname]' } },
    },
  })
}

function construirProcesso(instalado) {
  return build({
    configFile: false,
    root: RAIZ,
    logLevel: 'warn',
    define: {
      __EMPACOTADO__: JSON.stringify(instalado),
      __CLIENTES_DA_AGENDA__: JSON.stringify(instalado ? clientesDaAgenda() : {}),
    },
    build: {
      ssr: true,
      target: 'node20',
      outDir: 'dist/main',
      minify: false,
      sourcemap: true,
      chunkSizeWarningLimit,
      rollupOptions: {
        checks,
        input: {
          index: 'src/main/index.ts',
          'servico-local': 'servico-local/index.ts',
          'programa-lancador': 'src/main/plataforma/agente/lancador/programa-lancador.js',
          'programa-escrivao': 'src/main/plataforma/programa-escrivao.js',
        },
        // Todos na mesma pasta: quem acha a página por `import.meta.url` pode cair em qualquer pedaço.
        output: { entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' },
      },
    },
  })
}

/** Do ambiente de quem constrói, ou do `.env`. */
function clientesDaAgenda() {
  return loadEnv('production', RAIZ, ['TALVIM_GOOGLE_CLIENT_', 'TALVIM_MICROSOFT_CLIENT_'])
}

if (fileURLToPath(import.meta.url) === process.argv[1])
  await construirTudo({ instalado: process.argv.includes('--instalado') })
