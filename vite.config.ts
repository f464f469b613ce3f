import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin, runnerImport } from 'vite'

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

/** Every language has the keys of the English one, so the script carries them once and the other languages as plain lists. */
function sharedTextKeys(): Plugin {
  return {
    name: 'shared-text-keys',
    apply: 'build',
    load: {
      filter: { id: /\/locales\/(zh|ja|fr)\/index\.ts$/ },
      async handler(id) {
        const language = id.split('/').at(-2)!
        const texts = async (code: string) => {
          const file = id.replace(`/${language}/index.ts`, `/${code}/index.ts`)
          const { module } = await runnerImport<Record<string, Record<string, string>>>(file, { configFile: false })
          return module[`${code.toUpperCase()}_WRITTEN`]!
        }
        const [english, own] = await Promise.all([texts('en'), texts(language)])
        const list = Object.keys(english).map((key) => own[key])
        return `import { EN_WRITTEN } from '../en'
          const texts = ${JSON.stringify(list)}
          export const ${language.toUpperCase()}_WRITTEN = Object.fromEntries(Object.keys(EN_WRITTEN).map((key, index) => [key, texts[index]]))`
      },
    },
  }
}

export default defineConfig({
  root: 'renderer',
  base: './',
  plugins: [react(), sharedTextKeys(), classicScript()],
  build: {
    outDir: '../dist/renderer',
    emptyOutDir: true,
    modulePreload: false,
    cssCodeSplit: false,
    target: 'chrome120',
    chunkSizeWarningLimit: 4000, // One script by design: its compressed size is what `npm run bench` watches.
    rolldownOptions: { output: { format: 'iife', codeSplitting: false }, checks: { bundlerTimings: false } },
  },
})
