/**
 * The console on the phone itself, for testers without a cable: keeps the last lines, and shows them when `debugConsole`
 * is told to. Loads before everything else, so that it hears the start.
 */
const version = '10/22 13:43'
const keptLines = 300
const longestLine = 2000

const root = document.createElement('pre')
root.id = 'debug-console'
root.hidden = true
root.dir = 'ltr'
// Above it and below it stands what leads to the field in which it is told to go.
root.style.cssText =
  'position: fixed; top: 48px; right: 0; bottom: 55%; left: 0; max-height: 210px; z-index: 99999; margin: 0; padding: 8px; overflow: auto; background: #111214e6; color: #d4d5d9; font: 10px/1.4 monospace; white-space: pre-wrap; word-break: break-all'
document.body.append(root)

function textOf(value: unknown): string {
  if (value instanceof Error) return value.stack ?? value.message
  if (typeof value !== 'object' || value === null) return String(value)
  try {
    return JSON.stringify(value)
  } catch {
    // A record that holds itself.
    return String(value)
  }
}

interface Line {
  readonly text: string
  readonly colour: string
}
const lines: Line[] = []

function write({ text, colour }: Line): void {
  const element = document.createElement('div')
  element.textContent = text
  element.style.color = colour
  root.append(element)
}

function keep(values: readonly unknown[], colour: string): void {
  const line = { text: values.map(textOf).join(' ').slice(0, longestLine), colour }
  lines.push(line)
  if (lines.length > keptLines) lines.shift()
  if (!root.hidden) write(line)
}

const colours = { log: '', warn: '#f5a623', error: '#ff6b6b' }
for (const level of ['log', 'warn', 'error'] as const) {
  const log = console[level].bind(console)
  console[level] = (...values: unknown[]) => {
    keep(values, colours[level])
    log(...values)
  }
}
window.addEventListener('error', ({ error, message }) => keep([error ?? message], colours.error))
window.addEventListener('unhandledrejection', ({ reason }) => keep([reason], colours.error))

function show(): void {
  root.hidden = false
  root.replaceChildren()
  lines.forEach(write)
  root.scrollTop = root.scrollHeight
}

function hide(): void {
  root.hidden = true
  root.replaceChildren()
}

Object.assign(window, { debugConsole: { show, hide } })
console.log(`version:${version}`)
