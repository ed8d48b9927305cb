/**
 * The oldest web view that the page is for: Chromium 69, with the screen and the touch of a phone. A package brings it,
 * packed. Today's Playwright can't drive it, but it speaks the same protocol.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { createReadStream, createWriteStream, existsSync } from 'node:fs'
import { mkdir, rename } from 'node:fs/promises'
import type { Readable, Writable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { fileURLToPath } from 'node:url'
import { createBrotliDecompress } from 'node:zlib'
import type { CDPSession } from 'playwright'
import { phone } from './browser'

const packages = new URL('../node_modules/', import.meta.url)
const packed = new URL('chrome-aws-lambda/bin/chromium-69.0.3494.0.br', packages)
const folder = new URL('.cache/chromium-69/', packages)

/** It was built for these machines alone. */
export const runsHere = process.platform === 'linux' && process.arch === 'x64'

async function unpacked(): Promise<string> {
  const program = fileURLToPath(new URL('chromium', folder))
  if (existsSync(program)) return program
  await mkdir(folder, { recursive: true })
  const part = `${program}.${process.pid}`
  await pipeline(createReadStream(packed), createBrotliDecompress(), createWriteStream(part, { mode: 0o755 }))
  await rename(part, program)
  return program
}

interface Message {
  readonly id?: number
  readonly error?: { readonly message: string }
  readonly result?: object
  readonly method?: string
  readonly params?: {
    readonly exceptionDetails: { readonly text: string; readonly exception?: { description?: string } }
  }
}

export class OldWebView {
  /** What went wrong in the page's own scripts. */
  readonly errors: string[] = []
  private readonly awaited: ((answer: Message) => void)[] = []
  private session?: string

  private constructor(private readonly browser: ChildProcess) {
    let text = ''
    const line = browser.stdio[4] as Readable
    line.setEncoding('utf8').on('data', (part: string) => {
      const messages = (text + part).split('\0')
      text = messages.pop() ?? ''
      for (const message of messages) this.hear(JSON.parse(message))
    })
  }

  static async open(): Promise<OldWebView> {
    const settings = [
      '--headless',
      '--no-sandbox',
      '--disable-gpu',
      '--disable-dev-shm-usage',
      '--remote-debugging-pipe',
      // Unlike today's browsers, it asks a proxy of the shell for this machine, too.
      '--proxy-server=direct://',
    ]
    const browser = spawn(await unpacked(), settings, { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] })
    const view = new OldWebView(browser)
    const { targetId } = await view.send('Target.createTarget', { url: 'about:blank' })
    const { sessionId } = await view.send('Target.attachToTarget', { targetId, flatten: true })
    view.session = sessionId
    await view.send('Runtime.enable')
    const { viewport, deviceScaleFactor = 1 } = phone
    await view.send('Emulation.setDeviceMetricsOverride', { ...viewport!, deviceScaleFactor, mobile: true })
    await view.send('Emulation.setTouchEmulationEnabled', { enabled: true })
    return view
  }

  private hear({ id, method, params, ...answer }: Message): void {
    if (id !== undefined) this.awaited[id](answer)
    if (method !== 'Runtime.exceptionThrown' || !params) return
    const { text, exception } = params.exceptionDetails
    this.errors.push(exception?.description ?? text)
  }

  readonly send = ((method: string, params: object = {}) =>
    new Promise<unknown>((resolve, reject) => {
      const id = this.awaited.length
      this.awaited.push(({ error, result }) =>
        error ? reject(new Error(`${method}: ${error.message}`)) : resolve(result),
      )
      const line = this.browser.stdio[3] as Writable
      line.write(`${JSON.stringify({ id, method, params, sessionId: this.session })}\0`)
    })) as CDPSession['send']

  /** Runs before the scripts of every page. */
  async addInitScript<Value>(script: (value: Value) => void, value: Value): Promise<void> {
    await this.send('Page.addScriptToEvaluateOnNewDocument', { source: `(${script})(${JSON.stringify(value)})` })
  }

  /** The function goes over as text, so it may use no newer syntax than the browser knows. */
  async evaluate<Result, Value = undefined>(script: (value: Value) => Result, value?: Value): Promise<Awaited<Result>> {
    const expression = `(${script})(${JSON.stringify(value)})`
    const asked = { expression, awaitPromise: true, returnByValue: true }
    const { result, exceptionDetails } = await this.send('Runtime.evaluate', asked)
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  async close(): Promise<void> {
    const ended = once(this.browser, 'exit')
    this.browser.kill()
    await ended
  }
}
