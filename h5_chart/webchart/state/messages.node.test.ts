/*
 * Builds one handler list by registering, replacing and removing handlers, then checks a single
 * send against it. The list belongs to the module, so the keys stay registered after the test.
 */
import { expect, test, vi } from 'vitest'
import { webChart_msgType as msg } from '../vocabulary/enumerations'
import { webChart_registerMsgHandler, webChart_sendMsg } from './messages'

test('webChart_sendMsg calls all handlers in the order of their registration, even if one throws, and returns each result under the key of its handler', () => {
  const calledHandlers: string[] = []
  const createHandler = (name: string, result?: unknown) => () => {
    calledHandlers.push(name)
    return result
  }
  webChart_registerMsgHandler('chart', createHandler('old'))
  webChart_registerMsgHandler('legend', createHandler('legend'))
  webChart_registerMsgHandler('gone', createHandler('gone'))
  webChart_registerMsgHandler('chart', createHandler('new', true))
  // The key stays in the map without a handler, so the send skips it and adds no result.
  webChart_registerMsgHandler('gone')
  const logError = vi.spyOn(console, 'error').mockImplementation(() => {})
  webChart_registerMsgHandler('broken', () => {
    throw new Error('broken')
  })
  webChart_registerMsgHandler('last', createHandler('last'))
  const results = webChart_sendMsg(msg.SCROLL_TO_NEW, 'A')
  expect(calledHandlers).toEqual(['new', 'legend', 'last'])
  expect(logError).toHaveBeenCalledOnce()
  // Compared as entries because `toEqual` on objects ignores the order of keys and those with the
  // value undefined, such as `legend`.
  expect(Object.entries(results)).toEqual([
    ['chart', true],
    ['legend', undefined],
    ['last', undefined],
  ])
})
