/**
 * Configures the tests, in these projects:
 * - `node`: tests of the stand-in, and all other tests that need no browser (`*.node.test.ts`)
 * - `browser`: all other tests beside the code, in Chromium
 * - `e2e`: tests that use the built pages
 * - `bench` and `start`: measurements
 * - `gallery` and `screens`: pictures of everything that the chart page can show
 */
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'

const phoneBrowser = playwright({
  launchOptions: {
    executablePath: process.env.CHROMIUM_PATH,
    args: [
      '--disable-background-networking',
      '--disable-component-update',
      // Tests may only connect to Vitest. If `npm start` is running, its services have the default addresses of the
      // pages, and the tests would use them.
      '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost',
    ],
  },
  contextOptions: { hasTouch: true, deviceScaleFactor: 3, timezoneId: 'UTC', locale: 'en-US' },
})

const chromiumProject = (name: string, include: string[]) => ({
  plugins: [vue()],
  envDir: fileURLToPath(new URL('h5_chart', import.meta.url)),
  css: { postcss: {} },
  optimizeDeps: { entries: include },
  test: {
    name,
    include,
    // The tests use real frames and timers, so they may fail on a busy machine.
    retry: 1,
    // Long enough for a busy machine. Tests that measure a duration have their own limits.
    testTimeout: 60_000,
    expect: { poll: { timeout: 15_000 } },
    browser: {
      enabled: true,
      provider: phoneBrowser,
      headless: true,
      screenshotFailures: false,
      instances: [{ browser: 'chromium' as const }],
      viewport: { width: 390, height: 700 },
    },
  },
})

export default defineConfig({
  test: {
    // A busy machine may take this long to start Chromium. Vitest reads this setting only here, not in a project.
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
      chromiumProject('browser', ['h5_chart/**/!(*.node).test.ts', 'news/**/!(*.node).test.ts']),
      chromiumProject('bench', ['bench/**/*.bench.ts']),
      chromiumProject('gallery', ['gallery/**/!(*.node).gallery.ts']),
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
          // The tests wait for events, which take longer on a slow machine. These timeouts only end tests that hang.
          testTimeout: 240_000,
          hookTimeout: 120_000,
          expect: { poll: { timeout: 30_000 } },
          // The tests run whole pages in real time, so they may fail on a busy machine.
          retry: 1,
          fileParallelism: true,
          maxWorkers: 4,
          // Vitest only runs projects with different numbers of workers one after the other, in separate groups.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
