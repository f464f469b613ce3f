import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { findBrowser } from './scripts/find-browser.mjs'

export default defineConfig({
  test: {
    projects: [
      {
        // Rules and services, without a window.
        test: {
          name: 'unit',
          environment: 'node',
          include: ['{shell,simulator,contract,renderer,scripts}/**/*.test.{ts,tsx}'],
          exclude: ['**/*.browser.test.*', '**/node_modules/**'],
          testTimeout: 20_000, // Many of them start real processes, on machines that are busy.
          expect: { poll: { timeout: 5_000 } },
        },
      },
      {
        // Pieces of the page whose timing, focus or media only a real browser shows.
        test: {
          name: 'browser',
          include: ['renderer/**/*.browser.test.{ts,tsx}'],
          // All pages share one browser, which more of them only slow down.
          maxWorkers: '50%',
          sequence: { groupOrder: 1 },
          testTimeout: 60_000,
          expect: { poll: { timeout: 15_000 } },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findBrowser() ?? undefined } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        // The whole application in its real window; needs the build.
        test: {
          name: 'application',
          environment: 'node',
          include: ['tests/**/*.test.ts'],
          // Each test runs a browser, a shell and a backend.
          maxWorkers: '50%',
          sequence: { groupOrder: 2 },
          testTimeout: 120_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
})
