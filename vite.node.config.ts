import { defineConfig } from 'vite'

/** The programs that run in Node: the shell and the stand-ins of the outside programs. */
export default defineConfig({
  publicDir: false,
  build: {
    ssr: true,
    outDir: 'dist',
    emptyOutDir: false,
    target: 'node20',
    rolldownOptions: {
      input: {
        'shell/main': 'shell/main.ts',
        'shell/first-window': 'shell/first-window.ts',
        'simulator/desktop-entry': 'simulator/backend/desktop-entry.ts',
      },
      output: { entryFileNames: '[name].js', chunkFileNames: 'chunks/[name]-[hash].js' },
    },
  },
})
