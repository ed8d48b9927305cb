/** The page's calls to the host app. The host answers, if at all, through the hooks of `hooks.ts`. */
import { logWithTime } from '../../env'
import { isIOS, isIosEnv } from '../../webchart/engine'
import type { HostMessages } from './messages'

type NativeMethod = (payload?: unknown) => unknown

interface HostObjects {
  /** iPhone: one message handler for each name. */
  readonly webkit?: { readonly messageHandlers?: Record<string, { postMessage(payload?: unknown): void } | undefined> }
  /** Others: one method for each name. */
  readonly native?: Record<string, NativeMethod | undefined>
}

type Carried<Name extends keyof HostMessages> = undefined extends HostMessages[Name] ? [] : [HostMessages[Name]]

/** Sends a message to the host. A message that this host doesn't know is passed over. */
export function callNative<Name extends keyof HostMessages>(name: Name, ...[payload]: Carried<Name>): unknown {
  logWithTime('callNative ===>', name, payload)
  if (!name) return undefined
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
  if (type === undefined) return
  callNative('navigateTo', params === undefined ? { type } : { type, params: JSON.parse(JSON.stringify(params)) })
}

/** False when the system has refused: the clipboard holds what it held before. */
export function copyToClipboard(text: string): boolean {
  if (isIosEnv) callNative('copyText', { text })
  const input = document.createElement('input')
  // Nobody can write in it, so no keyboard comes up.
  Object.assign(input, { value: text, readOnly: true })
  Object.assign(input.style, { position: 'fixed', left: '-9999px' })
  document.body.append(input)
  // Some phones ignore `select()`, and iPhones copy only from the field that has the focus.
  input.focus({ preventScroll: true })
  input.setSelectionRange(0, text.length)
  const isCopied = document.execCommand('copy')
  input.remove()
  return isCopied || isIosEnv
}
