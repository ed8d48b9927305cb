/*
 * Records what `callNative` posts to two fake message handlers: an object arrives as JSON text, a
 * missing payload as undefined.
 */
import { beforeEach, expect, test } from 'vitest'

const received: unknown[] = []
const handler = { postMessage: (message: unknown) => received.push(message) }
Object.assign(window, { webkit: { messageHandlers: { hasDialog: handler, onBack: handler } } })
// `bridge` detects the platform when it loads.
const { callNative } = await import('./bridge')

beforeEach(() => {
  received.length = 0
})

test('an iPhone app receives data as JSON text', () => {
  callNative('hasDialog', { has: false })
  callNative('onBack')
  expect(received).toEqual(['{"has":false}', undefined])
})

// `messageHandlers` has no `toSearch`, so the optional chain ends before `postMessage`.
test('a message without a handler in the iPhone app is ignored', () => {
  callNative('toSearch')
  expect(received).toEqual([])
})
