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

/** Turns Arabic and full-width digits into 0 to 9. The length of the text stays the same, and so does the caret. */
function normalizeDigits(field: HTMLInputElement): void {
  const caret = field.selectionStart
  const text = normalizeCharacters(field.value)
  if (text === field.value) return
  field.value = text
  field.setSelectionRange(caret, caret)
}

/** Turns the comma before the caret into a decimal point. */
function replaceTypedComma(field: HTMLInputElement): void {
  const caret = field.selectionStart ?? 0
  if (field.value[caret - 1] === ',') field.setRangeText('.', caret - 1, caret, 'end')
}

/**
 * Normalizes the text of a number field after each input, because the caret would jump if the field did it. A typed
 * comma becomes a point, because many keyboards for numbers have no point. A comma in a longer pasted text stays, as it
 * may separate thousands; the field decides that later.
 */
function normalizeTypedText(event: Event): void {
  const { target } = event
  const inputEvent = event instanceof InputEvent ? event : undefined
  if (inputEvent?.isComposing || !isNumberField(target)) return
  normalizeDigits(target)
  const typedText = normalizeCharacters(inputEvent?.data ?? '')
  if (typedText === ',') replaceTypedComma(target)
}

document.addEventListener('mousedown', startTap, true)
document.addEventListener('focusin', ({ target }) => isNumberField(target) && selectAll(target))
document.addEventListener('click', selectOnFirstTap, true)
// Uses the capture phase, so that the text is normalized before the field reads it.
document.addEventListener('input', normalizeTypedText, true)
