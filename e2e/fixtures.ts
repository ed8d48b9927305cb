/**
 * What a whole-page test plays on: a browser for the whole file, and a stand-in for each test. Whatever a test opens in the
 * browser ends with it, also when it fails.
 */
import type { Browser } from 'playwright'
import { afterAll, beforeAll, beforeEach, expect } from 'vitest'
import { type Standin, type StandinOptions, startStandin } from '../standin/standin'
import { launchBrowser } from './browser'

export let browser: Browser
export let standin: Standin

/** On a Wednesday afternoon all markets are open. A test holds only if no script failed and the services refused nothing. */
export function setStage(options?: StandinOptions): void {
  let errors: string[]
  beforeAll(async () => {
    browser = await launchBrowser()
    browser.on('context', (context) => context.on('weberror', (failure) => errors.push(failure.error().message)))
  })
  beforeEach(async ({ onTestFinished }) => {
    errors = []
    standin = await startStandin({ now: Date.UTC(2026, 2, 18, 14, 20), ...options })
    onTestFinished(async () => {
      // A route may still wait for an answer.
      const routed = browser.contexts().flatMap((context) => [context, ...context.pages()])
      await Promise.all(routed.map((each) => each.unrouteAll({ behavior: 'ignoreErrors' })))
      await Promise.all(browser.contexts().map((context) => context.close()))
      await standin.close()
      expect({ errors, refusals: standin.refusals }).toEqual({ errors: [], refusals: [] })
    })
  })
  afterAll(() => browser?.close())
}
