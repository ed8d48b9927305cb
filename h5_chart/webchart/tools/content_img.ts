/**
 * The image tool: a picture that the user has chosen. Its size is in pixels, and its centre is at a time and a price.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { editGraph } from '../paint/dragStep'
import { isPointInPolygon } from '../paint/geometry'
import { hitTestObject } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import type { Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { getOrLoadImage } from './shared/imageCache'

interface ImageOptions {
  imgUrl: string
  width: number
  height: number
  /** The width divided by the height. */
  ratio: number
  /** The opacity in percent. */
  alpha: number
}

/** The minimum width and height in px. A touch could hardly hit a smaller image. */
const minSide = 10

/** Returns the corners clockwise, beginning with the top left one. */
function cornersOf({ points: [{ x, y }], width, height }: Drawing<ImageOptions>): Point[] {
  const [left, top, right, bottom] = [x - width / 2, y - height / 2, x + width / 2, y + height / 2]
  return [
    { x: left, y: top },
    { x: right, y: top },
    { x: right, y: bottom },
    { x: left, y: bottom },
  ]
}

/**
 * Resizes an image while the user drags one of its corners. The corner follows the touch point as closely as the
 * proportions of the image allow, and the opposite corner stays in place.
 */
function resize(drawing: Drawing<ImageOptions>, cornerIndex: number, x: number, y: number): void {
  const { ratio: aspectRatio } = drawing
  const oppositeCorner = cornersOf(drawing)[(cornerIndex + 2) % 4]
  const isLeftCorner = cornerIndex === 0 || cornerIndex === 3
  const isTopCorner = cornerIndex < 2
  const requestedSize = {
    width: isLeftCorner ? oppositeCorner.x - x : x - oppositeCorner.x,
    height: isTopCorner ? oppositeCorner.y - y : y - oppositeCorner.y,
  }
  const width = Math.max(requestedSize.width, requestedSize.height * aspectRatio, minSide, minSide * aspectRatio)
  const height = width / aspectRatio
  const centre = {
    x: oppositeCorner.x + (isLeftCorner ? -width : width) / 2,
    y: oppositeCorner.y + (isTopCorner ? -height : height) / 2,
  }
  Object.assign(drawing, { width, height })
  Object.assign(drawing.points[0], centre, { xEditing: centre.x, yEditing: centre.y })
}

export const content_img: DrawTool<ImageOptions> = {
  draw(ctx, drawing) {
    const { points, imgUrl, width, height, alpha } = drawing
    const [{ x, y, ing }] = points
    const image = getOrLoadImage(imgUrl, true)
    if (image) {
      ctx.globalAlpha = alpha / 100
      ctx.drawImage(image, x - width / 2, y - height / 2, width, height)
      ctx.globalAlpha = 1
    }
    if (ing) for (const corner of cornersOf(drawing)) _draw_single_inflection_point(ctx, drawing, corner.x, corner.y)
  },
  drawInEditMode(ctx, drawing, panel, xOffset, yOffset, x, y) {
    const { edit_status: draggedCorner } = drawing
    if (typeof draggedCorner !== 'number') {
      editGraph(ctx, drawing, panel, xOffset, yOffset, () => this.draw(ctx, drawing, panel))
      return
    }
    // A touch that hasn't moved yet must not change the size.
    if (xOffset !== 0 || yOffset !== 0) resize(drawing, draggedCorner, x, y)
    this.draw(ctx, drawing, panel)
  },
  isMouseIn(x, y, drawing) {
    const corners = cornersOf(drawing)
    return hitTestObject(x, y, drawing, corners, () => isPointInPolygon(x, y, corners))
  },
}

drawToolModules.register([webChart_ToolType.IMAGE], content_img)
