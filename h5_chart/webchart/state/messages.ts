/** The engine's message channel to the app's screens. Sending is synchronous and may nest. */
import type { MsgType } from '../vocabulary/enumerations'

export type MsgHandler = (type: MsgType, data?: unknown) => unknown

/** Handlers by key. A key keeps the place of its first registration, also when its handler is replaced. */
export const msgHandlerMap = new Map<string, MsgHandler | undefined>()

export function webChart_registerMsgHandler(key: string, handler?: MsgHandler): void {
  msgHandlerMap.set(key, handler)
}

/**
 * Calls every handler in the order of the keys and returns what each one answered. One that fails is reported, and breaks
 * neither the others nor the engine, which is in the middle of its work.
 */
export function webChart_sendMsg(type: MsgType, data?: unknown): Record<string, unknown> {
  const answers: Record<string, unknown> = {}
  for (const [key, handler] of msgHandlerMap) {
    try {
      if (handler) answers[key] = handler(type, data)
    } catch (error) {
      console.error(`The handler "${key}" failed.`, error)
    }
  }
  return answers
}
