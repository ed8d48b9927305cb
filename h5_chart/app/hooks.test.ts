/*
 * Calls the functions that `installNativeHooks` puts on `window`, with JSON texts, and checks
 * their effect on the session, the stores, the console and the undo state. The stores and hooks
 * are set up once, so the signed-in user and the open symbol carry over from one test to the next.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeAll, expect, test, vi } from 'vitest'
import type { HostFunctionName } from '../hostCalls'
import { changePanel } from '../webchart/engine'
import { addPanel } from '../webchart/testing/fixtures'
import { installNativeHooks } from './hooks'
import { currentSession } from './net/session'
import { useChartStore } from './stores/chart'
import { useVarietyStore } from './stores/variety'

declare const window: Record<HostFunctionName, (json: string) => void>

// Pinia must be active first, because `installNativeHooks` fetches its stores at once.
beforeAll(() => {
  setActivePinia(createPinia())
  installNativeHooks()
})
/** Calls a hook of the page, as the host app does. */
const callHook = (hook: HostFunctionName, data: object) => window[hook](JSON.stringify(data))

test('another login of the same user updates the token', () => {
  for (const token of ['old', 'new']) callHook('login', { uid: 10_001, token })
  expect(currentSession()).toMatchObject({ uid: 10_001, token: 'new' })
})

// Only a login with a different uid, while a user is signed in, runs `endSession`, which sets
// `selected` to 0. A new token for the same uid skips it.
test('the login of another user resets the watchlist state, a new token of the same user doesn’t', () => {
  callHook('openChart', { symbolId: '7', selected: true })
  for (const token of ['old', 'new']) callHook('login', { uid: 10_001, token })
  expect(useVarietyStore().stock.selected).toBe(true)
  callHook('login', { uid: 10_002, token: 'own' })
  expect(useVarietyStore().stock.selected).toBeFalsy()
})

// The check for `acctId` proves that the record was logged at all; without it, a hook that logs
// nothing would pass, too.
test.each(['login', 'changeAccount', 'unbindAccount'] as const)('%s doesn’t log the tokens of the user', (hook) => {
  const log = vi.spyOn(console, 'log')
  callHook(hook, { uid: 10_001, token: 'secret', acctId: 880_001, bindId: 80_001, orvToken: 'secret' })
  expect(log).toHaveBeenCalledWith(expect.anything(), expect.anything(), expect.objectContaining({ acctId: 880_001 }))
  expect(JSON.stringify(log.mock.calls)).not.toContain('secret')
})

// `openChart` opens the symbol synchronously only while no popup or dialog is counted as open.
// Otherwise it waits for the next tick, and the last check would come too early.
test('openChart clears the undo log', () => {
  const showUndoState = vi.fn()
  Object.assign(window, { webchartSetUndoRedoStatus: showUndoState })
  const panel = addPanel('main')
  useChartStore().panelData.panelName = 'main'
  changePanel(panel, { coodGrid_visibility: false })
  expect(showUndoState).toHaveBeenLastCalledWith({ undo: true, redo: false })
  callHook('openChart', { symbolId: '8' })
  expect(showUndoState).toHaveBeenLastCalledWith({ undo: false, redo: false })
})
