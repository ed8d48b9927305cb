import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { changePanel } from '../webchart/engine'
import { addPanel } from '../webchart/testing/fixtures'
import { installNativeHooks } from './hooks'
import { currentSession } from './net/session'
import { useChartStore } from './stores/chart'
import { useVarietyStore } from './stores/variety'

test('login updates the token, another user’s login resets the watchlist state, and openChart clears the undo log', () => {
  setActivePinia(createPinia())
  const showUndoState = vi.fn()
  Object.assign(window, { webchartSetUndoRedoStatus: showUndoState })
  installNativeHooks()
  const callHost = (hook: string, data: object) => Object(window)[hook](JSON.stringify(data))

  callHost('openChart', { symbolId: '7', selected: true })
  for (const token of ['old', 'new']) callHost('login', { uid: 10_001, token })
  expect(currentSession()).toMatchObject({ uid: 10_001, token: 'new' })
  expect(useVarietyStore().stock.selected).toBe(true)
  callHost('login', { uid: 10_002, token: 'own' })
  expect(useVarietyStore().stock.selected).toBeFalsy()

  const panel = addPanel('main')
  useChartStore().panelData.panelName = 'main'
  changePanel(panel, { coodGrid_visibility: false })
  expect(showUndoState).toHaveBeenLastCalledWith({ undo: true, redo: false })
  callHost('openChart', { symbolId: '8' })
  expect(showUndoState).toHaveBeenLastCalledWith({ undo: false, redo: false })
})
