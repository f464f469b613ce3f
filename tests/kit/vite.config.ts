/*
 * Roots Vite in the kit's own folder, with React and two HTML entry pages, and lets the
 * development server read sources from two levels up.
 */
import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

/**
 * Resolves against this file, so the caller's working directory does not matter.
 */
const file = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** Shows the interface kit: `npx vite --config tests/kit/vite.config.ts`, then `?language=fr&dialog=delete`. */
export default defineConfig({
  root: file('.'),
  cacheDir: file('../../node_modules/.vite-kit'),
  plugins: [react()],
  server: { fs: { allow: [file('../..')] } },
  build: { rolldownOptions: { input: [file('index.html'), file('cameras.html')] } },
})
