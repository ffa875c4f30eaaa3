import vue from '@vitejs/plugin-vue'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { scriptTexts } from './scripts/scriptTexts.js'
import { findBrowser } from './shell/src/findBrowser.js'

const outsideTheTests = ['**/node_modules/**', 'build/**']

// The application speaks the language of its user, and the tests read its English words.
process.env.LC_ALL = 'C.UTF-8'

const root = import.meta.dirname
const rootInAddresses = encodeURI(root)

/**
 * Without it `vi.mock` replaces nothing in the browser when the project's path has a blank or an umlaut: the runner looks for
 * the module beside a test whose path it has read from an address, and has put behind the root once more.
 *
 * @type {import('vite').Plugin}
 */
const replacedModules = {
  name: 'replaced-modules',
  enforce: 'pre',
  resolveId(module, importer, options) {
    if (rootInAddresses === root || !importer?.startsWith(root + rootInAddresses)) return null
    return this.resolve(module, importer.replace(root + rootInAddresses, root), options)
  },
}

/**
 * Three kinds of test: pure code in Node, editing in the real browser, the application as its user starts it. They run
 * one after another, since each keeps the machine busy and waits for what it started.
 */
export default defineConfig({
  plugins: [vue(), scriptTexts(), replacedModules],
  test: {
    // Read from here only, not from a project. Preparing the packages on a busy machine takes more than a minute.
    browser: { connectTimeout: 600_000 },
    // What is tested shares the machine with other tests: only what hangs is to reach these limits.
    testTimeout: 180_000,
    hookTimeout: 180_000,
    expect: { poll: { timeout: 60_000 } },
    provide: { soakSeconds: Number(process.env.QUIRELLE_SOAK_SECONDS ?? 0) },
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          sequence: { groupOrder: 0 },
          include: ['**/*.test.ts'],
          exclude: [...outsideTheTests, '**/*.browser.test.ts', 'test/e2e/**', 'shell/test/**'],
        },
      },
      {
        extends: true,
        // All packages are prepared before the first test: one found later would reload the page under running tests.
        optimizeDeps: {
          entries: ['kivo/src/**/*.ts', 'shell/src/page/**/*.ts', 'src/renderer/src/**/*.{ts,vue}'],
        },
        test: {
          name: 'browser',
          sequence: { groupOrder: 1 },
          include: ['**/*.browser.test.ts'],
          exclude: outsideTheTests,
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
        extends: true,
        test: {
          name: 'application',
          sequence: { groupOrder: 2 },
          include: ['test/e2e/**/*.test.ts', 'shell/test/**/*.test.ts'],
        },
      },
    ],
  },
})
