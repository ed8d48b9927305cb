/** Which chart lies over the others: the one that the frame loop draws. */
import { parentBoxInfoMap } from '../state/engine'
import type { ParentBoxInfo } from '../state/records'

/** Above this the boxes are numbered anew, so that they stay below what the app lays over them. */
const highestNumber = 500

export function webChart_TopPanel(mainPanelName: string): void {
  const box = parentBoxInfoMap[mainPanelName]
  const boxes = Object.values(parentBoxInfoMap)
  if (!box) return
  const top = Math.max(...boxes.map(({ zIndex }) => zIndex))
  if (box.zIndex !== top) {
    for (const { el } of boxes) el.classList.toggle('active', el === box.el)
    stack(box, top + 1)
  }
  if (box.zIndex <= highestNumber) return
  boxes.sort((a, b) => a.zIndex - b.zIndex)
  for (const [i, each] of boxes.entries()) stack(each, i + 1)
}

function stack(box: ParentBoxInfo, zIndex: number): void {
  box.zIndex = zIndex
  box.el.style.zIndex = String(zIndex)
}
