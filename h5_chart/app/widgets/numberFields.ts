/**
 * Input behaviour of all number fields on the page (class `num`). A tap into a field selects its number, because the
 * user mostly wants to replace it; a second tap sets the caret. A typed comma becomes a decimal point at once.
 */
import { normalizeCharacters } from '../format/parseNumberInput'

const isNumberField = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.classList.contains('num')
// Not `select()`, because some phones ignore it.
const selectAll = (field: HTMLInputElement) => field.setSelectionRange(0, field.value.length)

let isFirstTap = false
function startTap({ target }: Event): void {
  isFirstTap = target !== document.activeElement
  // Clears the selection, because a tap on selected text may keep it.
  if (!isFirstTap && isNumberField(target) && target.selectionStart !== target.selectionEnd)
    target.setSelectionRange(target.value.length, target.value.length)
}

/**
 * Selects the number at the first tap into a field. The tap also sets a caret: some phones do so before the click
 * event, iPhones after it. Therefore the number is selected a second time.
 */
function selectOnFirstTap({ target }: Event): void {
  if (!isFirstTap || !isNumberField(target)) return
  selectAll(target)
  const { value } = target
  setTimeout(() => {
    // The user may have typed another number meanwhile.
    if (target === document.activeElement && target.value === value) selectAll(target)
  })
}

/**
 * Turns a typed comma into a decimal point, because many keyboards for numbers have no point. A pasted comma stays, as
 * it may separate thousands; the field decides that later. Arabic and full-width digits become 0 to 9. All this happens
 * here because the caret would jump if the field did it.
 */
function normalizeTypedText(event: Event): void {
  const { target } = event
  const inputEvent = event instanceof InputEvent ? event : undefined
  if (inputEvent?.isComposing || !isNumberField(target)) return
  const caret = target.selectionStart ?? 0
  const text = normalizeCharacters(target.value)
  if (text !== target.value) {
    target.value = text
    target.setSelectionRange(caret, caret)
  }
  const typedText = normalizeCharacters(inputEvent?.data ?? '')
  const isCommaTyped = typedText === ',' && text[caret - 1] === ','
  if (isCommaTyped) target.setRangeText('.', caret - 1, caret, 'end')
}

document.addEventListener('mousedown', startTap, true)
document.addEventListener('focusin', ({ target }) => isNumberField(target) && selectAll(target))
document.addEventListener('click', selectOnFirstTap, true)
// Uses the capture phase, so that the text is normalized before the field reads it.
document.addEventListener('input', normalizeTypedText, true)
