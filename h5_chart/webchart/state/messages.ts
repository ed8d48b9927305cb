/** Sends messages from the engine to the page. Handlers run at once, and may send messages themselves. */
import type { MsgType } from '../vocabulary/enumerations'

export type MsgHandler = (type: MsgType, data?: unknown) => unknown

/**
 * Handlers by key, in the order in which they are called. A new handler for the same key takes the
 * position of the previous one.
 */
export const msgHandlerMap = new Map<string, MsgHandler | undefined>()

export function webChart_registerMsgHandler(key: string, handler?: MsgHandler): void {
  msgHandlerMap.set(key, handler)
}

/**
 * Calls all handlers in the order of their registration and returns their results by key. If a handler throws, the
 * error is logged and the others still run, because the engine must be able to finish its work.
 */
export function webChart_sendMsg(type: MsgType, data?: unknown): Record<string, unknown> {
  const results: Record<string, unknown> = {}
  for (const [key, handler] of msgHandlerMap) {
    try {
      if (handler) results[key] = handler(type, data)
    } catch (error) {
      console.error(`The handler "${key}" failed.`, error)
    }
  }
  return results
}
