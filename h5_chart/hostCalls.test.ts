/*
 * Checks the queue of host calls: three arrive before a handler exists, a fourth while the queue
 * is being emptied, and a fifth afterwards, which goes straight to the handler.
 */
import { expect, test, vi } from 'vitest'
import { type HostFunctionName, handleHostCalls } from './hostCalls'

declare const window: Record<HostFunctionName, (json?: string) => void>

test('calls that the host makes before the page is ready are carried out later in the same order, even if one of them fails', () => {
  const logError = vi.spyOn(console, 'error').mockReturnValue()
  // A host may store the functions before the page is ready.
  const { openChart, login, exitChart } = window
  openChart('a')
  login('b')
  openChart('c')
  const handledCalls: string[] = []
  handleHostCalls((name, json) => {
    handledCalls.push(`${name} ${json}`)
    // Runs inside the loop over the queue, so `exitChart` lands behind `openChart c`.
    if (json === 'a') exitChart()
    if (json === 'b') throw new Error('no such user')
  })
  openChart('d')
  expect(handledCalls).toEqual(['openChart a', 'login b', 'openChart c', 'exitChart undefined', 'openChart d'])
  expect(logError).toHaveBeenCalledOnce()
})
