import { expect, test, vi } from 'vitest'
import { answerHost } from './hostCalls'

test('calls are made in their order once the page answers, also when one fails and the host calls meanwhile', () => {
  const report = vi.spyOn(console, 'error').mockReturnValue()
  // A host may keep the function that it has found first.
  const { openChart, login, exitChart } = Object(window)
  openChart('a')
  login('b')
  openChart('c')
  const made: string[] = []
  answerHost((name, json) => {
    made.push(`${name} ${json}`)
    if (json === 'a') exitChart()
    if (json === 'b') throw new Error('no such user')
  })
  openChart('d')
  expect(made).toEqual(['openChart a', 'login b', 'openChart c', 'exitChart undefined', 'openChart d'])
  expect(report).toHaveBeenCalledOnce()
})
