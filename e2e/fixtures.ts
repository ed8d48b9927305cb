/**
 * Starts a browser for each test file, and a stand-in for each test. Whatever a test opens in the browser is closed
 * after the test, even if it fails.
 */
import type { Browser } from 'playwright'
import { afterAll, beforeAll, beforeEach, expect } from 'vitest'
import { type Standin, type StandinOptions, startStandin } from '../standin/standin'
import { launchBrowser } from './browser'

export let browser: Browser
export let standin: Standin

/**
 * Call this once in each file of end-to-end tests. A test also fails if a page's script throws an error, or if the
 * stand-in refuses a request. The default time is a Wednesday afternoon, when most markets are open.
 */
export function setUpFixtures(options?: StandinOptions): void {
  let errors: string[]
  beforeAll(async () => {
    browser = await launchBrowser()
    browser.on('context', (context) => context.on('weberror', (webError) => errors.push(webError.error().message)))
  })
  beforeEach(async ({ onTestFinished }) => {
    errors = []
    standin = await startStandin({ now: Date.UTC(2026, 2, 18, 14, 20), ...options })
    onTestFinished(async () => {
      // Remove the routes first, because a handler may still wait for a response.
      const contextsAndPages = browser.contexts().flatMap((context) => [context, ...context.pages()])
      await Promise.all(contextsAndPages.map((target) => target.unrouteAll({ behavior: 'ignoreErrors' })))
      await Promise.all(browser.contexts().map((context) => context.close()))
      await standin.close()
      expect({ errors, refusals: standin.refusals }).toEqual({ errors: [], refusals: [] })
    })
  })
  afterAll(() => browser?.close())
}
