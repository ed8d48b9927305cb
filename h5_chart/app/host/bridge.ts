/** The page's calls to the host app. The host answers, if at all, through the hooks of `hooks.ts`. */
import { logWithTime } from '../../env'
import { isIOS, isIosEnv } from '../../webchart/engine'

type NativeMethod = (payload?: unknown) => unknown

interface HostObjects {
  /** iPhone: one message handler for each name. */
  readonly webkit?: { readonly messageHandlers?: Record<string, { postMessage(payload?: unknown): void } | undefined> }
  /** Others: one method for each name. */
  readonly native?: Record<string, NativeMethod | undefined>
}

/** Sends a message to the host. A message that this host doesn't know is passed over. */
export function callNative(name: string, payload?: unknown): unknown {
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

export function copyToClipboard(text: string): void {
  const input = document.createElement('input')
  input.value = text
  Object.assign(input.style, { position: 'fixed', left: '-9999px' })
  document.body.append(input)
  if (isIosEnv) {
    callNative('copyText', { text })
  } else if (isIOS) {
    const range = document.createRange()
    range.selectNodeContents(input)
    const selection = window.getSelection()
    selection?.removeAllRanges()
    selection?.addRange(range)
    input.setSelectionRange(0, text.length)
  } else {
    input.select()
  }
  document.execCommand('copy')
  input.remove()
}
