import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { changePanel } from '../webchart/engine'
import { addPanel } from '../webchart/testing/fixtures'
import { installNativeHooks } from './hooks'
import { currentSession } from './net/session'
import { useChartStore } from './stores/chart'
import { useVarietyStore } from './stores/variety'

test('a user’s new token counts, his star isn’t the next one’s, and no step is undone on the symbol after', () => {
  setActivePinia(createPinia())
  const showSteps = vi.fn()
  Object.assign(window, { webchartSetUndoRedoStatus: showSteps })
  installNativeHooks()
  const tell = (hook: string, record: object) => Object(window)[hook](JSON.stringify(record))

  tell('openChart', { symbolId: '7', selected: true })
  for (const token of ['old', 'new']) tell('login', { uid: 10_001, token })
  expect(currentSession()).toMatchObject({ uid: 10_001, token: 'new' })
  expect(useVarietyStore().stock.selected).toBe(true)
  tell('login', { uid: 10_002, token: 'own' })
  expect(useVarietyStore().stock.selected).toBeFalsy()

  const panel = addPanel('main')
  useChartStore().panelData.panelName = 'main'
  changePanel(panel, { coodGrid_visibility: false })
  expect(showSteps).toHaveBeenLastCalledWith({ undo: true, redo: false })
  tell('openChart', { symbolId: '8' })
  expect(showSteps).toHaveBeenLastCalledWith({ undo: false, redo: false })
})
