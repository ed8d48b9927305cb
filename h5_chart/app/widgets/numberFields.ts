/**
 * Who enters a number mostly wants another one: a field for figures selects what it holds, and a second tap sets the caret.
 * And a comma that is typed is a decimal one, and shows so at once. This holds for every such field of the page.
 */
import { plainSigns } from '../format/parseNumberInput'

const holdsFigure = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.classList.contains('num')
// Some phones ignore `select()`.
const selectAll = (field: HTMLInputElement) => field.setSelectionRange(0, field.value.length)

let isEntering = false
function press({ target }: Event): void {
  isEntering = target !== document.activeElement
  // A tap on what is selected may leave it selected.
  if (!isEntering && holdsFigure(target) && target.selectionStart !== target.selectionEnd)
    target.setSelectionRange(target.value.length, target.value.length)
}

/** The tap that enters a field sets a caret: some phones do so before the page hears of the click, iPhones after that. */
function click({ target }: Event): void {
  if (!isEntering || !holdsFigure(target)) return
  selectAll(target)
  const { value } = target
  setTimeout(() => {
    // What has been typed by then stays.
    if (target === document.activeElement && target.value === value) selectAll(target)
  })
}

/**
 * Many keypads have no point. A comma that is pasted may part thousands, and stays for `plainFigure`. Other digits become plain ones
 * here: a field that did it would lose the caret.
 */
function input(event: Event): void {
  const { target } = event
  const entered = event instanceof InputEvent ? event : undefined
  if (entered?.isComposing || !holdsFigure(target)) return
  const caret = target.selectionStart ?? 0
  const text = plainSigns(target.value)
  if (text !== target.value) {
    target.value = text
    target.setSelectionRange(caret, caret)
  }
  const isComma = plainSigns(entered?.data ?? '') === ',' && text[caret - 1] === ','
  if (isComma) target.setRangeText('.', caret - 1, caret, 'end')
}

document.addEventListener('mousedown', press, true)
document.addEventListener('focusin', ({ target }) => holdsFigure(target) && selectAll(target))
document.addEventListener('click', click, true)
// Before the field reads it.
document.addEventListener('input', input, true)
