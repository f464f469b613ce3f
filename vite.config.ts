import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'

/** Module scripts do not load from file: pages, so the entry becomes one classic, deferred script. */
function classicScript(): Plugin {
  return {
    name: 'classic-script',
    apply: 'build',
    enforce: 'post',
    transformIndexHtml: (html) =>
      html.replace(/<script type="module" crossorigin/g, '<script defer').replace(/ crossorigin(?=[ >])/g, ''),
  }
}

export default defineConfig({
  root: 'renderer',
  base: './',
  plugins: [react(), classicScript()],
  build: {
    outDir: '../dist/renderer',
    emptyOutDir: true,
    modulePreload: false,
    target: 'chrome120',
    chunkSizeWarningLimit: 4000, // One script by design: its compressed size is what `npm run bench` watches.
    rolldownOptions: { output: { format: 'iife', codeSplitting: false } },
  },
})
