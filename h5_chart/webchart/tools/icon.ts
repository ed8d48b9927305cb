/**
 * The icon tool: places an emoji, a sticker or a single-coloured icon on the chart. The user can resize and rotate the
 * picture, and change the colour of an icon. The page's icon picker calls `selectIcon`.
 */
import { isDrawObjVisible } from '../objects/drawObj'
import { drawToolModules } from '../objects/kinds'
import { hitTestObject, isNear, keyPointSize } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { webChart_SetCurrentToolType } from '../panels/currentTool'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { _drawObjArray, engine } from '../state/engine'
import { getwebchartCurrentStockMainPanel } from '../state/lookups'
import type { _PanelParam, Drawing, DrawObj, Point } from '../state/records'
import { store, storedText } from '../state/storage'
import { type IconItem, wbchart_tools_icon_model_option } from '../vocabulary/iconCatalog'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { type Handle, paintHandles } from './shared/handles'
import { getOrLoadImage } from './shared/imageCache'
import { setPen } from './shared/strokes'

type Context = CanvasRenderingContext2D

/**
 * A picture that the user has chosen in the icon picker. Its fields are copied to the new drawing, and stored in the
 * list of recent pictures.
 */
interface IconSelection {
  /** Whether the user can change the fill colour. */
  showBg: boolean
  /** The type of the picture's group in the icon catalogue. */
  draw_icon_bigType: number
  draw_icon_key: string
  draw_icon_isGif: boolean
  draw_icon_canChangeColor: 0 | 1
  /** Width and height of the picture in px. */
  draw_icon_size: number
  draw_icon_color?: string
  draw_icon_key_id: string
}

interface IconOptions extends IconSelection {
  /** The rotation in degrees, clockwise. */
  rotate: number
  fillColor: string
  outLineWidth: number
  outLineStyle: number
  outLineColor: string
}

type Icon = Drawing<IconOptions>

/** Minimum width and height of a picture in px. A touch couldn't hit a smaller one. */
const minSize = 16
/** Width and height of the square in which the outlines of icons are given. */
const outlineSize = 36
/** Time in ms between two frames of an animated sticker. */
const frameMs = 100
const toRadians = (degrees: number): number => (degrees * Math.PI) / 180

/** Indices of the handles, in the order of the hit test. */
const handleIndices = { left: 0, right: 1, top: 2, bottom: 3 } as const

/**
 * Returns the handles. The left and the right one resize the picture. The top and the bottom one are squares, and
 * rotate it. They are outside the rotated picture, beside the middle of each side, so that they don't cover a small
 * picture.
 */
function handlesOf({ points: [{ x, y }], draw_icon_size: size, rotate }: Icon): Handle[] {
  const distance = (size + keyPointSize) / 2
  const dx = distance * Math.cos(toRadians(rotate))
  const dy = distance * Math.sin(toRadians(rotate))
  return [
    { x: x - dx, y: y - dy },
    { x: x + dx, y: y + dy },
    { x: x + dy, y: y - dx, isSquare: true },
    { x: x - dy, y: y + dx, isSquare: true },
  ]
}

export class DrawlTools_icon_model extends Chart_DrawTools_common_channel<IconOptions> {
  readonly _options = wbchart_tools_icon_model_option()
  private readonly itemsByKey = new Map(
    [this._options.emotes, this._options.stickers, this._options.icons]
      .flatMap(({ types }) => Object.values(types))
      .flatMap(({ list }) => list.map((item) => [item.key, item])),
  )
  private readonly outlines = new Map<IconItem, Path2D>()
  /** The time in ms when each animated sticker was painted first. */
  private readonly animationStarts = new WeakMap<object, number>()

  /** Activates the icon tool with a picture. The next tap on a chart places the picture there. */
  selectIcon(groupType: number, key: string): void {
    const { emotes, stickers, icons } = this._options
    const group = [emotes, stickers].find(({ type }) => type === groupType) ?? icons
    const item = this.itemsByKey.get(key)
    if (!item) throw new Error(`No picture has the key "${key}".`)
    const selection: IconSelection = {
      showBg: group.canChangeColor === 1,
      draw_icon_bigType: group.type,
      draw_icon_key: key,
      draw_icon_isGif: item.type === 'gif',
      draw_icon_canChangeColor: group.canChangeColor,
      draw_icon_size: group.size,
      draw_icon_color: group.color,
      draw_icon_key_id: `icon_${Math.random()}_${Math.random()}`.replaceAll('.', ''),
    }
    this.saveStorage(selection)
    webChart_SetCurrentToolType(webChart_ToolType.ICON)
    engine._webchart_icon_model_item_select_options = { ...selection }
  }

  /** Returns the recently chosen pictures, newest first. */
  getStorage(): IconSelection[] {
    try {
      const stored: unknown = JSON.parse(storedText(this._options.storageKey) ?? '[]')
      return Array.isArray(stored) ? stored : []
    } catch (error) {
      console.error(error)
      return []
    }
  }

  /** Adds a picture to the recently chosen ones. */
  saveStorage(selection: IconSelection): void {
    const isOtherPicture = ({ draw_icon_key, draw_icon_bigType }: IconSelection) =>
      draw_icon_key !== selection.draw_icon_key || draw_icon_bigType !== selection.draw_icon_bigType
    try {
      const otherSelections = this.getStorage().filter(isOtherPicture)
      store(this._options.storageKey, [selection, ...otherSelections])
    } catch (error) {
      // Without storage, the picture can still be placed, so the error is only logged.
      console.error(error)
    }
  }

  protected render(ctx: Context, drawing: Icon): void {
    const { points, draw_icon_size: size } = drawing
    const [{ x, y, ing: isSelected }] = points
    const item = this.itemsByKey.get(drawing.draw_icon_key)
    ctx.save()
    ctx.translate(x, y)
    ctx.rotate(toRadians(drawing.rotate))
    // Moves the origin to the top left corner of the picture.
    ctx.translate(-size / 2, -size / 2)
    if (item?.outline) this.fillOutline(ctx, item, item.outline, drawing)
    else if (item) this.paintImage(ctx, item, drawing)
    if (isSelected) {
      const { outLineColor: lineColor, outLineWidth: lineWidth, outLineStyle: lineStyle } = drawing
      setPen(ctx, { lineColor, lineWidth, lineStyle })
      ctx.strokeRect(0, 0, size, size)
    }
    ctx.restore()
    paintHandles(ctx, drawing, handlesOf(drawing))
  }

  /** Paints an icon in the colour that the user has chosen. */
  private fillOutline(ctx: Context, item: IconItem, outlineText: string, drawing: Icon): void {
    const outline = this.outlines.get(item) ?? new Path2D(outlineText)
    this.outlines.set(item, outline)
    const { draw_icon_size: size, fillColor } = drawing
    ctx.scale(size / outlineSize, size / outlineSize)
    setContext(ctx, { fillStyle: fillColor })
    ctx.fill(outline)
    // Back to px, for the frame of a selected icon.
    ctx.scale(outlineSize / size, outlineSize / size)
  }

  /** Paints an emoji or a sticker. The frames of an animated sticker are side by side in one image (`longImg`). */
  private paintImage(ctx: Context, item: IconItem, drawing: Icon): void {
    const { draw_icon_size: size } = drawing
    const { longImg, steps = 1, width = 0, height = 0 } = item
    if (longImg) showNextFrameSoon()
    const image = getOrLoadImage(longImg ?? item.src ?? item.svg ?? '')
    if (!image) return
    if (longImg) {
      const frameX = this.frameIndexOf(drawing, steps) * width
      ctx.drawImage(image, frameX, 0, width, height, 0, 0, size, size)
    } else {
      ctx.drawImage(image, 0, 0, size, size)
    }
  }

  /** Returns the index of the current frame of an animated sticker. */
  private frameIndexOf(drawing: object, frameCount: number): number {
    const now = performance.now()
    const startTime = this.animationStarts.get(drawing) ?? now
    this.animationStarts.set(drawing, startTime)
    return Math.floor((now - startTime) / frameMs) % frameCount
  }

  override drawInEditMode(ctx: Context, drawing: Icon, panel: _PanelParam, xOffset: number, yOffset: number): void {
    const { left, right, top, bottom } = handleIndices
    const { edit_status: draggedHandle } = drawing
    if (draggedHandle === left) resize(drawing, -xOffset)
    else if (draggedHandle === right) resize(drawing, xOffset)
    // A drag by 1 px rotates the picture by 1 degree.
    else if (draggedHandle === top) drawing.rotate += xOffset
    else if (draggedHandle === bottom) drawing.rotate -= xOffset
    else {
      super.drawInEditMode(ctx, drawing, panel, xOffset, yOffset)
      return
    }
    this.draw(ctx, drawing, panel)
  }

  isMouseIn(x: number, y: number, drawing: Icon): boolean {
    const { points, draw_icon_size: size } = drawing
    // Only visible handles can be hit.
    const visibleHandles = points[0].ing ? handlesOf(drawing) : []
    return hitTestObject(x, y, drawing, visibleHandles, () => isNear(x, y, points[0], size / 2))
  }
}

function resize(drawing: Icon, sizeChange: number): void {
  drawing.draw_icon_size = Math.max(drawing.draw_icon_size + sizeChange, minSize)
}

export const webchart_drawlTools_icon_model = new DrawlTools_icon_model()

drawToolModules.register([webChart_ToolType.ICON], webchart_drawlTools_icon_model)

let isNextFrameScheduled = false

/** Repaints animated stickers when their next frame begins. Called each time that one is painted. */
function showNextFrameSoon(): void {
  if (isNextFrameScheduled) return
  isNextFrameScheduled = true
  setTimeout(() => {
    requestAnimationFrame(() => {
      isNextFrameScheduled = false
      webchartEmojiGifRender()
    })
  }, frameMs)
}

/** Repaints the panels of the current chart that show an animated sticker. */
export function webchartEmojiGifRender(): void {
  const mainPanel = getwebchartCurrentStockMainPanel()
  if (!mainPanel) return
  for (const panel of [mainPanel, ...mainPanel.child]) {
    if (!_drawObjArray.some((drawing) => isVisibleAnimation(panel, drawing))) continue
    // Before the redraw, so that the animation goes on even if the redraw fails.
    showNextFrameSoon()
    webChart_RedrawPanel(panel)
  }
}

function isVisibleAnimation(panel: _PanelParam, drawing: DrawObj): boolean {
  const isAnimation = drawing.type === webChart_ToolType.ICON && drawing.draw_icon_isGif
  if (!isAnimation || !isDrawObjVisible(drawing, panel)) return false
  const margin = drawing.draw_icon_size
  const isNearPanel = ({ x, y }: Point) =>
    x > -margin && x < panel.width + margin && y > -margin && y < panel.height + margin
  return drawing.points.some(isNearPanel)
}
