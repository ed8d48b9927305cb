/*
 * Checks which overlay a chart shows while it loads or lacks data, and which calls can replace it.
 * Each test starts with a new chart 'A', because the visible overlays and the reason for missing
 * data are kept in its box and last from call to call. The tests read the page's elements, and the
 * last one also follows the message that the retry button sends.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { engine, parentBoxInfoMap } from '../state/engine'
import { webChart_registerMsgHandler } from '../state/messages'
import { startChartPage } from '../testing/chartPage'
import { clearCharts } from '../testing/fixtures'
import { loadType, webChart_msgType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_CreatePanelParam } from './boxes'
import { webChart_HasLoadFailed, webChart_ShowLoading, webChart_ShowNoData } from './overlays'

beforeAll(() => {
  startChartPage()
  // Texts appear as their translation keys, so the tests don't depend on a language.
  page.t = (key) => key
})
afterAll(() => {
  page.t = undefined
})
beforeEach(() => {
  webChart_CreatePanelParam('A')
})
afterEach(() => {
  clearCharts()
  engine.global_webchart_is_darkTheme = false
})

/**
 * Checks the computed style, because a loading overlay can be in the page while it is hidden.
 */
const visibleOverlays = () =>
  ['.first-load', '.load-more', '.reload', '.no-data'].filter((selector) => {
    const element = parentBoxInfoMap.A.el.querySelector(selector)
    return element && getComputedStyle(element).display !== 'none'
  })

test('only one loading overlay is visible, and the one for reloading stays until webChart_ShowLoading is called without a type', () => {
  webChart_ShowLoading('A', true, loadType.first)
  expect(parentBoxInfoMap.A.fLoading?.style.background).toBe('rgba(255, 255, 255, 0.7)')
  webChart_ShowLoading('A', true, loadType.loadMore)
  expect(visibleOverlays()).toEqual(['.load-more'])
  webChart_ShowLoading('A', true, loadType.reload)
  // Both calls pass a type, so they are ignored while the overlay for reloading is visible, even
  // the one that hides.
  webChart_ShowLoading('A', true, loadType.loadMore)
  webChart_ShowLoading('A', false, loadType.first)
  expect(visibleOverlays()).toEqual(['.reload'])
  webChart_ShowLoading('A', false)
  expect(visibleOverlays()).toEqual([])
})

test('the message about missing data keeps its first reason until the message is removed', () => {
  webChart_ShowNoData('A', 3)
  // Reason 1 would add a retry button, so its absence below shows that reason 3 has stayed.
  webChart_ShowNoData('A', 1)
  const overlay = parentBoxInfoMap.A.el.querySelector('.no-data')!
  expect([overlay.textContent, overlay.querySelector('button')]).toEqual(['chart.noDataInPeriod', null])
  webChart_ShowNoData('A', 0)
  expect([visibleOverlays(), parentBoxInfoMap.A.noDataType]).toEqual([[], 0])
})

test('only a failed request and a lost network count as failed loads, not missing data or unknown reasons', () => {
  const hasFailed = [1, 2, 3, 4, 9].map((reason) => {
    // Removes the previous overlay first, otherwise the next reason would be ignored. `Object`
    // returns the function itself but drops its parameter types, so that the unknown reason 9
    // compiles.
    Object(webChart_ShowNoData)('A', 0)
    Object(webChart_ShowNoData)('A', reason)
    return webChart_HasLoadFailed('A')
  })
  expect(hasFailed).toEqual([true, true, false, false, false])
})

test('the retry button asks the page for the data, and shows the overlay for reloading', () => {
  // The message is sent before the overlays change, so the handler still sees the one about
  // missing data.
  const onMessage = vi.fn(() => expect(visibleOverlays()).toEqual(['.no-data']))
  webChart_registerMsgHandler('test', onMessage)
  // Must be set before the overlay is created, because the picture is chosen at that moment.
  engine.global_webchart_is_darkTheme = true
  webChart_ShowNoData('A', 2)
  expect(parentBoxInfoMap.A.el.querySelector('.no-data img')?.getAttribute('src')).toBe(
    'webchart/image/noNetwork_dark.png',
  )
  parentBoxInfoMap.A.el.querySelector<HTMLElement>('.no-data button')?.click()
  expect(onMessage).toHaveBeenCalledWith(webChart_msgType.RELOAD_DATA, undefined)
  expect(visibleOverlays()).toEqual(['.reload'])
  webChart_registerMsgHandler('test')
})
