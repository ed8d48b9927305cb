import { expect, test, vi } from 'vitest'
import { webChart_msgType as msg } from '../vocabulary/enumerations'
import { webChart_registerMsgHandler, webChart_sendMsg } from './messages'

test('handlers hear a message in the order of their keys, each answer comes back under its key, and a broken one harms nobody', () => {
  const heard: string[] = []
  const listen = (who: string, answer?: unknown) => () => {
    heard.push(who)
    return answer
  }
  webChart_registerMsgHandler('chart', listen('old'))
  webChart_registerMsgHandler('legend', listen('legend'))
  webChart_registerMsgHandler('gone', listen('gone'))
  webChart_registerMsgHandler('chart', listen('new', true))
  webChart_registerMsgHandler('gone')
  const report = vi.spyOn(console, 'error').mockImplementation(() => {})
  webChart_registerMsgHandler('broken', () => {
    throw new Error('broken')
  })
  webChart_registerMsgHandler('last', listen('last'))
  const answers = webChart_sendMsg(msg.SCROLL_TO_NEW, 'A')
  expect(heard).toEqual(['new', 'legend', 'last'])
  expect(report).toHaveBeenCalledOnce()
  expect(Object.entries(answers)).toEqual([
    ['chart', true],
    ['legend', undefined],
    ['last', undefined],
  ])
})
