/**
 * Work that a finger asks for many times in a frame, such as redrawing the chart while a colour is dragged: it is done at once
 * for the first call of a frame, and once more at its end, with what the last one gave, if there were others.
 */
export function onceAFrame<Given extends unknown[]>(work: (...given: Given) => void): (...given: Given) => void {
  let isWaiting = false
  let last: Given | undefined
  return (...given) => {
    if (isWaiting) {
      last = given
      return
    }
    isWaiting = true
    work(...given)
    requestAnimationFrame(() => {
      isWaiting = false
      if (last) work(...last)
      last = undefined
    })
  }
}
