import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { CONTATO_DO_SUPORTE } from './src/main/base/ajustes.ts'

/** A página da janela principal. */
export default defineConfig({
  root: 'src/renderer',
  base: './',
  plugins: [react()],
  define: { CONTATO_DO_SUPORTE: JSON.stringify(CONTATO_DO_SUPORTE) },
  build: {
    outDir: '../../dist/renderer',
    emptyOutDir: true,
    // A política da página só aceita arquivos: nada embutido como data:.
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
  },
})
