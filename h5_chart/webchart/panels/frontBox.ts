/** Brings a chart in front of the others. The frame loop paints only the front chart. */
import { parentBoxInfoMap } from '../state/engine'
import type { ParentBoxInfo } from '../state/records'

/** Limit for the z-index of a box, so that the boxes stay below the page's overlays. */
const maxZIndex = 500

export function webChart_TopPanel(mainPanelName: string): void {
  const box = parentBoxInfoMap[mainPanelName]
  const boxes = Object.values(parentBoxInfoMap)
  if (!box) return
  const topZIndex = Math.max(...boxes.map(({ zIndex }) => zIndex))
  if (box.zIndex !== topZIndex) {
    for (const { el } of boxes) el.classList.toggle('active', el === box.el)
    setZIndex(box, topZIndex + 1)
  }
  if (box.zIndex > maxZIndex) renumberBoxes(boxes)
}

/** Numbers the boxes from 1, in their current order from back to front. */
function renumberBoxes(boxes: readonly ParentBoxInfo[]): void {
  const backToFront = [...boxes].sort((a, b) => a.zIndex - b.zIndex)
  for (const [i, box] of backToFront.entries()) setZIndex(box, i + 1)
}

function setZIndex(box: ParentBoxInfo, zIndex: number): void {
  box.zIndex = zIndex
  box.el.style.zIndex = String(zIndex)
}
