import { expect, test } from 'vitest'

test('an iPhone app gets a record as JSON text, and is spared what it doesn’t know', async () => {
  const heard: unknown[] = []
  const handler = { postMessage: (message: unknown) => heard.push(message) }
  Object.assign(window, { webkit: { messageHandlers: { hasDialog: handler, onBack: handler } } })
  // The page looks once in which app it is.
  const { callNative } = await import('./bridge')
  callNative('hasDialog', { has: false })
  callNative('onBack')
  callNative('toSearch')
  expect(heard).toEqual(['{"has":false}', undefined])
})
