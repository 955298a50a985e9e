import { defineConfig } from 'vite'

/** A ponte roda antes de qualquer script da página, em um arquivo só. */
export default defineConfig({
  publicDir: false,
  build: {
    outDir: 'dist',
    emptyOutDir: false,
    lib: {
      entry: 'src/preload/ponte.ts',
      formats: ['iife'],
      name: 'ponteDoTalvim',
      fileName: () => 'preload.js',
    },
  },
})
