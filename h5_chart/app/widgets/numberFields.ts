/**
 * Who enters a number mostly wants another one: a field for figures selects what it holds, and a second tap sets the caret.
 * This holds for every such field of the page.
 */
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

document.addEventListener('mousedown', press, true)
document.addEventListener('focusin', ({ target }) => holdsFigure(target) && selectAll(target))
document.addEventListener('click', click, true)
