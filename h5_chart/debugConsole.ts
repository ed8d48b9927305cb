/**
 * A console on the page itself, for testers whose phone isn't connected to a computer. It keeps the last lines, and
 * `window.debugConsole` shows and hides it. Loads first, so that it also contains the messages of the start.
 */
const version = '10/22 13:43'
const maxLines = 300
const maxLineLength = 2000

const root = document.createElement('pre')
root.id = 'debug-console'
root.hidden = true
root.dir = 'ltr'
// Leaves space above and below, so that testers can still reach the field where they type the
// code that hides the console.
root.style.cssText =
  'position: fixed; top: 48px; right: 0; bottom: 55%; left: 0; max-height: 210px; z-index: 99999; margin: 0; padding: 8px; overflow: auto; background: #111214e6; color: #d4d5d9; font: 10px/1.4 monospace; white-space: pre-wrap; word-break: break-all'
document.body.append(root)

function formatValue(value: unknown): string {
  if (value instanceof Error) return value.stack ?? value.message
  if (typeof value !== 'object' || value === null) return String(value)
  try {
    return JSON.stringify(value)
  } catch {
    // `JSON.stringify` fails if the object contains itself.
    return String(value)
  }
}

interface Line {
  readonly text: string
  readonly colour: string
}
const lines: Line[] = []

function showLine({ text, colour }: Line): void {
  const element = document.createElement('div')
  element.textContent = text
  element.style.color = colour
  root.append(element)
}

function addLine(values: readonly unknown[], colour: string): void {
  const line = { text: values.map(formatValue).join(' ').slice(0, maxLineLength), colour }
  lines.push(line)
  if (lines.length > maxLines) lines.shift()
  if (!root.hidden) showLine(line)
}

const colours = { log: '', warn: '#f5a623', error: '#ff6b6b' }
for (const level of ['log', 'warn', 'error'] as const) {
  const originalMethod = console[level].bind(console)
  console[level] = (...values: unknown[]) => {
    addLine(values, colours[level])
    originalMethod(...values)
  }
}
window.addEventListener('error', ({ error, message }) => addLine([error ?? message], colours.error))
window.addEventListener('unhandledrejection', ({ reason }) => addLine([reason], colours.error))

function showConsole(): void {
  root.hidden = false
  root.replaceChildren()
  lines.forEach(showLine)
  root.scrollTop = root.scrollHeight
}

function hideConsole(): void {
  root.hidden = true
  root.replaceChildren()
}

Object.assign(window, { debugConsole: { show: showConsole, hide: hideConsole } })
console.log(`version:${version}`)
