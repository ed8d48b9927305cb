/** Sends messages to the host app (see `messages.ts`), and copies texts to the clipboard. */
import { logWithTime } from '../../env'
import { isIOS, isIosEnv } from '../../webchart/engine'
import type { HostMessages } from './messages'

type NativeMethod = (payload?: unknown) => unknown

interface HostObjects {
  /** On iOS: one message handler per message. */
  readonly webkit?: { readonly messageHandlers?: Record<string, { postMessage(payload?: unknown): void } | undefined> }
  /** On all systems except iOS: one method per message. */
  readonly native?: Record<string, NativeMethod | undefined>
}

type MessageArguments<Name extends keyof HostMessages> = undefined extends HostMessages[Name]
  ? []
  : [HostMessages[Name]]

/**
 * Sends a message to the host, with a payload if the message has one. Does nothing if the host has no handler for the
 * message.
 */
export function callNative<Name extends keyof HostMessages>(name: Name, ...[payload]: MessageArguments<Name>): unknown {
  logWithTime('callNative ===>', name, payload)
  const message = typeof payload === 'object' && payload !== null ? JSON.stringify(payload) : payload
  const { webkit, native } = window as unknown as HostObjects
  if (isIOS) {
    webkit?.messageHandlers?.[name]?.postMessage(message)
    return undefined
  }
  if (!native?.[name]) return undefined
  return message ? native[name](message) : native[name]()
}

/** Asks the host to open one of its screens. */
export function nativeNavigate(type: number | undefined, params?: unknown): void {
  if (type !== undefined) callNative('navigateTo', { type, params })
}

/** Copies a text to the clipboard. Returns false if the system refuses, and the clipboard is unchanged. */
export function copyToClipboard(text: string): boolean {
  // A web view with local files may refuse to copy, so its host copies the text as well.
  if (isIosEnv) callNative('copyText', { text })
  const isCopied = copyWithBrowser(text)
  return isCopied || isIosEnv
}

/** Copies a text from a hidden field. Returns false if the browser refuses. */
function copyWithBrowser(text: string): boolean {
  const input = document.createElement('input')
  // A read-only field doesn't open the keyboard.
  Object.assign(input, { value: text, readOnly: true })
  Object.assign(input.style, { position: 'fixed', left: '-9999px' })
  document.body.append(input)
  // Some phones ignore `select()`, and iPhones copy only from the field that has the focus.
  input.focus({ preventScroll: true })
  input.setSelectionRange(0, text.length)
  const isCopied = document.execCommand('copy')
  input.remove()
  return isCopied
}
