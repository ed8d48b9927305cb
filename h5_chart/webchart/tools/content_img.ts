/** The image: a picture of the user's, of a size in pixels, whose centre stands at a time and a price. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { editGraph } from '../paint/dragStep'
import { isPointInPolygon } from '../paint/geometry'
import { isTaken } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import type { Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { pictureAt } from './shared/imageCache'

interface ImageOptions {
  imgUrl: string
  width: number
  height: number
  /** Width by height. */
  ratio: number
  /** Percent. */
  alpha: number
}

/** px; a smaller picture could not be taken again. */
const leastSide = 10

/** From the top left clockwise. */
function cornersOf({ points: [{ x, y }], width, height }: Drawing<ImageOptions>): Point[] {
  const [left, top, right, bottom] = [x - width / 2, y - height / 2, x + width / 2, y + height / 2]
  return [
    { x: left, y: top },
    { x: right, y: top },
    { x: right, y: bottom },
    { x: left, y: bottom },
  ]
}

/** Brings a corner to the finger, as near as the picture's proportions allow; the opposite one stays. */
function resize(drawing: Drawing<ImageOptions>, corner: number, x: number, y: number): void {
  const { ratio } = drawing
  const fixed = cornersOf(drawing)[(corner + 2) % 4]
  const isLeft = corner === 0 || corner === 3
  const isTop = corner < 2
  const wanted = { width: isLeft ? fixed.x - x : x - fixed.x, height: isTop ? fixed.y - y : y - fixed.y }
  const width = Math.max(wanted.width, wanted.height * ratio, leastSide, leastSide * ratio)
  const height = width / ratio
  const centre = {
    x: fixed.x + (isLeft ? -width : width) / 2,
    y: fixed.y + (isTop ? -height : height) / 2,
  }
  Object.assign(drawing, { width, height })
  Object.assign(drawing.points[0], centre, { xEditing: centre.x, yEditing: centre.y })
}

export const content_img: DrawTool<ImageOptions> = {
  draw(ctx, drawing) {
    const { points, imgUrl, width, height, alpha } = drawing
    const [{ x, y, ing }] = points
    const picture = pictureAt(imgUrl, true)
    if (picture) {
      ctx.globalAlpha = alpha / 100
      ctx.drawImage(picture, x - width / 2, y - height / 2, width, height)
      ctx.globalAlpha = 1
    }
    if (ing) for (const corner of cornersOf(drawing)) _draw_single_inflection_point(ctx, drawing, corner.x, corner.y)
  },
  drawInEditMode(ctx, drawing, panel, xOffset, yOffset, x, y) {
    const { edit_status: held } = drawing
    if (typeof held !== 'number') {
      editGraph(ctx, drawing, panel, xOffset, yOffset, () => this.draw(ctx, drawing, panel))
      return
    }
    // A finger that has only come down changes nothing yet.
    if (xOffset !== 0 || yOffset !== 0) resize(drawing, held, x, y)
    this.draw(ctx, drawing, panel)
  },
  isMouseIn(x, y, drawing) {
    const corners = cornersOf(drawing)
    return isTaken(x, y, drawing, corners, () => isPointInPolygon(x, y, corners))
  },
}

drawToolModules.register([webChart_ToolType.IMAGE], content_img)
