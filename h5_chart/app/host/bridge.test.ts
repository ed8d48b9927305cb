import { expect, test } from 'vitest'

test('an iPhone app receives data as JSON text, and messages without a handler are ignored', async () => {
  const received: unknown[] = []
  const handler = { postMessage: (message: unknown) => received.push(message) }
  Object.assign(window, { webkit: { messageHandlers: { hasDialog: handler, onBack: handler } } })
  // `bridge` detects the platform when it loads.
  const { callNative } = await import('./bridge')
  callNative('hasDialog', { has: false })
  callNative('onBack')
  callNative('toSearch')
  expect(received).toEqual(['{"has":false}', undefined])
})
