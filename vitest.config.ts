/**
 * Four kinds of tests: `*.test.ts` beside the code runs in Chromium for the pages and in Node.js for the stand-in and the
 * texts; `e2e/` drives the built pages; `bench/` measures.
 */
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'

const phone = playwright({
  launchOptions: {
    executablePath: process.env.CHROMIUM_PATH,
    args: [
      '--disable-background-networking',
      '--disable-component-update',
      // Tests reach nobody but Vitest itself: an open `npm start` has its services at the very addresses of the pages.
      '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost',
    ],
  },
  contextOptions: { hasTouch: true, deviceScaleFactor: 3, timezoneId: 'UTC', locale: 'en-US' },
})

const inChromium = (name: string, include: string[]) => ({
  plugins: [vue()],
  envDir: fileURLToPath(new URL('h5_chart', import.meta.url)),
  css: { postcss: {} },
  optimizeDeps: { entries: include },
  test: {
    name,
    include,
    // Real frames and timers: a busy machine may miss one.
    retry: 1,
    // It may be slow as well; tests of speed have limits of their own.
    testTimeout: 60_000,
    expect: { poll: { timeout: 15_000 } },
    browser: {
      enabled: true,
      provider: phone,
      headless: true,
      screenshotFailures: false,
      instances: [{ browser: 'chromium' as const }],
      viewport: { width: 390, height: 700 },
    },
  },
})

export default defineConfig({
  test: {
    // How long a busy machine may take to start Chromium. Vitest reads this here alone, not in a project.
    browser: { connectTimeout: 300_000 },
    projects: [
      {
        test: {
          name: 'node',
          environment: 'node',
          include: ['standin/**/*.test.ts', '**/*.node.test.ts'],
          exclude: ['node_modules/**'],
        },
      },
      inChromium('browser', ['h5_chart/**/!(*.node).test.ts', 'news/**/!(*.node).test.ts']),
      inChromium('bench', ['bench/**/*.bench.ts']),
      inChromium('gallery', ['gallery/**/!(*.node).gallery.ts']),
      {
        test: {
          name: 'screens',
          environment: 'node',
          include: ['gallery/**/*.node.gallery.ts'],
          hookTimeout: 60_000,
        },
      },
      {
        test: {
          name: 'start',
          environment: 'node',
          include: ['bench/start*.test.ts'],
          testTimeout: 120_000,
        },
      },
      {
        test: {
          name: 'e2e',
          environment: 'node',
          include: ['e2e/**/*.test.ts'],
          // Tests wait for what has to happen, and a slow machine takes its time: these only end what hangs.
          testTimeout: 240_000,
          hookTimeout: 120_000,
          expect: { poll: { timeout: 30_000 } },
          // Whole pages in real time: a busy machine may miss a moment.
          retry: 1,
          fileParallelism: true,
          maxWorkers: 4,
          // Vitest runs projects with different numbers of workers only one after the other.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
