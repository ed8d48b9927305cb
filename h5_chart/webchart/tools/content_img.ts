/**
 * The image tool: a picture that the user has chosen. Its size is in pixels, and its centre is at a time and a price.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { editGraph } from '../paint/dragStep'
import { isPointInPolygon } from '../paint/geometry'
import { hitTestObject } from '../paint/hit'
import type { Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { paintHandles } from './shared/handles'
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

/** On which side of the image each corner is: -1 for left and top, 1 for right and bottom. */
const cornerSides: readonly Point[] = [
  { x: -1, y: -1 },
  { x: 1, y: -1 },
  { x: 1, y: 1 },
  { x: -1, y: 1 },
]

/** Returns the corners clockwise, beginning with the top left one. */
const cornersOf = ({ points: [centre], width, height }: Drawing<ImageOptions>): Point[] =>
  cornerSides.map((side) => ({ x: centre.x + (side.x * width) / 2, y: centre.y + (side.y * height) / 2 }))

/**
 * Resizes an image while the user drags one of its corners. The corner follows the touch point as closely as the
 * proportions of the image allow, and the opposite corner stays in place.
 */
function resize(drawing: Drawing<ImageOptions>, cornerIndex: number, x: number, y: number): void {
  const { ratio: aspectRatio } = drawing
  const side = cornerSides[cornerIndex]
  const oppositeCorner = cornersOf(drawing)[(cornerIndex + 2) % 4]
  const requestedWidth = side.x * (x - oppositeCorner.x)
  const requestedHeight = side.y * (y - oppositeCorner.y)

  // With this width, neither the width nor the height is less than `minSide`.
  const minWidth = Math.max(minSide, minSide * aspectRatio)
  const width = Math.max(requestedWidth, requestedHeight * aspectRatio, minWidth)
  const height = width / aspectRatio
  const centreX = oppositeCorner.x + (side.x * width) / 2
  const centreY = oppositeCorner.y + (side.y * height) / 2
  Object.assign(drawing, { width, height })
  Object.assign(drawing.points[0], { x: centreX, y: centreY, xEditing: centreX, yEditing: centreY })
}

export const content_img: DrawTool<ImageOptions> = {
  draw(ctx, drawing) {
    const { points, imgUrl, width, height, alpha } = drawing
    const [centre] = points
    // With `true`, because the image may come from another site.
    const image = getOrLoadImage(imgUrl, true)
    if (image) {
      ctx.globalAlpha = alpha / 100
      ctx.drawImage(image, centre.x - width / 2, centre.y - height / 2, width, height)
      ctx.globalAlpha = 1
    }
    paintHandles(ctx, drawing, cornersOf(drawing))
  },
  drawInEditMode(ctx, drawing, panel, xOffset, yOffset, x, y) {
    const { edit_status: draggedCorner } = drawing
    // "move": the user drags the whole image.
    if (typeof draggedCorner !== 'number') {
      editGraph(ctx, drawing, panel, xOffset, yOffset, () => this.draw(ctx, drawing, panel))
      return
    }
    // A touch that hasn't moved yet must not change the size.
    const hasMoved = xOffset !== 0 || yOffset !== 0
    if (hasMoved) resize(drawing, draggedCorner, x, y)
    this.draw(ctx, drawing, panel)
  },
  isMouseIn(x, y, drawing) {
    const corners = cornersOf(drawing)
    return hitTestObject(x, y, drawing, corners, () => isPointInPolygon(x, y, corners))
  },
}

drawToolModules.register([webChart_ToolType.IMAGE], content_img)
