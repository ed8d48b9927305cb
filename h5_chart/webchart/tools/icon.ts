/**
 * The icon tool: an emoji, a sticker or an icon of one colour at a time and a price, which can be sized, turned and, if it is an
 * icon, coloured. The app's picker chooses the picture here; the frame loop lets stickers move.
 */
import { isDrawObjVisible } from '../objects/drawObj'
import { drawToolModules } from '../objects/kinds'
import { isNear, isTaken, keyPointSize } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_single_inflection_point } from '../paint/primitives'
import { webChart_SetCurrentToolType } from '../panels/currentTool'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { _drawObjArray, engine } from '../state/engine'
import { getwebchartCurrentStockMainPanel } from '../state/lookups'
import type { _PanelParam, Drawing, DrawObj, Point } from '../state/records'
import { store, storedText } from '../state/storage'
import { type IconGroup, type IconItem, wbchart_tools_icon_model_option } from '../vocabulary/iconCatalog'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { pictureAt } from './shared/imageCache'
import { setPen } from './shared/strokes'

type Context = CanvasRenderingContext2D

/** A choice in the picker; a drawing carries it as its own fields, and the recent pictures are a list of them. */
interface IconSelection {
  /** Whether its fill colour can be edited. */
  showBg: boolean
  /** The catalogue's group. */
  draw_icon_bigType: number
  draw_icon_key: string
  draw_icon_isGif: boolean
  draw_icon_canChangeColor: 0 | 1
  /** Side of the square, px. */
  draw_icon_size: number
  draw_icon_color?: string
  draw_icon_key_id: string
}

interface IconOptions extends IconSelection {
  /** Degrees, clockwise. */
  rotate: number
  fillColor: string
  outLineWidth: number
  outLineStyle: number
  outLineColor: string
}

/** px; a smaller picture could not be taken again. */
const leastSize = 16
const frameTime = 100
const toRadians = (degrees: number): number => (degrees * Math.PI) / 180

/** In the order in which a finger finds them: the first two size the picture, the others turn it. */
const handles = { left: 0, right: 1, top: 2, bottom: 3 } as const

/** Beside the middles of the sides of the turned picture: on a small one they would hide it. */
function handlesOf({ points: [{ x, y }], draw_icon_size: size, rotate }: Drawing<IconOptions>): Point[] {
  const way = (size + keyPointSize) / 2
  const [dx, dy] = [way * Math.cos(toRadians(rotate)), way * Math.sin(toRadians(rotate))]
  return [
    { x: x - dx, y: y - dy },
    { x: x + dx, y: y + dy },
    { x: x + dy, y: y - dx },
    { x: x - dy, y: y + dx },
  ]
}

export class DrawlTools_icon_model extends Chart_DrawTools_common_channel<IconOptions> {
  readonly _options = wbchart_tools_icon_model_option()
  private readonly items = new Map(
    [this._options.emotes, this._options.stickers, this._options.icons]
      .flatMap(({ types }) => Object.values(types))
      .flatMap(({ list }) => list.map((item) => [item.key, item])),
  )
  private readonly outlines = new Map<IconItem, Path2D>()
  /** When each moving sticker was painted first, ms. */
  private readonly starts = new WeakMap<object, number>()

  private groupOf(bigType: number): IconGroup {
    const { emotes, stickers, icons } = this._options
    return [emotes, stickers].find(({ type }) => type === bigType) ?? icons
  }

  /** The next tap on a chart puts this picture there. */
  selectIcon(bigType: number, key: string): void {
    const group = this.groupOf(bigType)
    const item = this.items.get(key)
    if (!item) throw new Error(`No picture has the key "${key}".`)
    const chosen: IconSelection = {
      showBg: group.canChangeColor === 1,
      draw_icon_bigType: group.type,
      draw_icon_key: key,
      draw_icon_isGif: item.type === 'gif',
      draw_icon_canChangeColor: group.canChangeColor,
      draw_icon_size: group.size,
      draw_icon_color: group.color,
      draw_icon_key_id: `icon_${Math.random()}_${Math.random()}`.replaceAll('.', ''),
    }
    this.saveStorage(chosen)
    webChart_SetCurrentToolType(webChart_ToolType.ICON)
    engine._webchart_icon_model_item_select_options = { ...chosen }
  }

  /** The pictures chosen before, newest first. */
  getStorage(): IconSelection[] {
    try {
      const stored: unknown = JSON.parse(storedText(this._options.storageKey) ?? '[]')
      return Array.isArray(stored) ? stored : []
    } catch (error) {
      console.error(error)
      return []
    }
  }

  saveStorage(chosen: IconSelection): void {
    const isOther = ({ draw_icon_key, draw_icon_bigType }: IconSelection) =>
      draw_icon_key !== chosen.draw_icon_key || draw_icon_bigType !== chosen.draw_icon_bigType
    try {
      store(this._options.storageKey, [chosen, ...this.getStorage().filter(isOther)])
    } catch (error) {
      // Without storage the picture can still be placed.
      console.error(error)
    }
  }

  protected render(ctx: Context, drawing: Drawing<IconOptions>): void {
    const [{ x, y, ing }] = drawing.points
    const { draw_icon_size: size } = drawing
    ctx.save()
    ctx.translate(x, y)
    ctx.rotate(toRadians(drawing.rotate))
    ctx.translate(-size / 2, -size / 2)
    const item = this.items.get(drawing.draw_icon_key)
    if (item) this.paintItem(ctx, item, drawing)
    if (ing) {
      const { outLineColor: lineColor, outLineWidth: lineWidth, outLineStyle: lineStyle } = drawing
      setPen(ctx, { lineColor, lineWidth, lineStyle })
      ctx.strokeRect(0, 0, size, size)
    }
    ctx.restore()
    if (!ing) return
    for (const [i, handle] of handlesOf(drawing).entries()) {
      _draw_single_inflection_point(ctx, drawing, handle.x, handle.y, i >= handles.top)
    }
  }

  /** From the corner of the drawing's square. */
  private paintItem(ctx: Context, item: IconItem, drawing: Drawing<IconOptions>): void {
    const { draw_icon_size: size } = drawing
    if (item.outline) {
      const outline = this.outlines.get(item) ?? new Path2D(item.outline)
      this.outlines.set(item, outline)
      ctx.scale(size / 36, size / 36)
      setContext(ctx, { fillStyle: drawing.fillColor })
      ctx.fill(outline)
      ctx.scale(36 / size, 36 / size)
      return
    }
    const { longImg, steps = 1, width = 0, height = 0 } = item
    const picture = pictureAt(longImg ?? item.src ?? item.svg ?? '')
    if (!picture) return
    if (longImg) ctx.drawImage(picture, this.frameOf(drawing, steps) * width, 0, width, height, 0, 0, size, size)
    else ctx.drawImage(picture, 0, 0, size, size)
  }

  private frameOf(drawing: object, steps: number): number {
    const now = performance.now()
    const start = this.starts.get(drawing) ?? now
    this.starts.set(drawing, start)
    return Math.floor((now - start) / frameTime) % steps
  }

  override drawInEditMode(
    ctx: Context,
    drawing: Drawing<IconOptions>,
    panel: _PanelParam,
    xOffset: number,
    yOffset: number,
  ): void {
    const { left, right, top, bottom } = handles
    const grow = (by: number) => {
      drawing.draw_icon_size = Math.max(drawing.draw_icon_size + by, leastSize)
    }
    switch (drawing.edit_status) {
      case left:
        grow(-xOffset)
        break
      case right:
        grow(xOffset)
        break
      case top:
        drawing.rotate += xOffset
        break
      case bottom:
        drawing.rotate -= xOffset
        break
      default:
        super.drawInEditMode(ctx, drawing, panel, xOffset, yOffset)
        return
    }
    this.draw(ctx, drawing, panel)
  }

  isMouseIn(x: number, y: number, drawing: Drawing<IconOptions>): boolean {
    const { points, draw_icon_size: size } = drawing
    // A finger beside a picture that shows no handles moves the chart.
    const shown = points[0].ing ? handlesOf(drawing) : []
    return isTaken(x, y, drawing, shown, () => isNear(x, y, points[0], size / 2))
  }
}

export const webchart_drawlTools_icon_model = new DrawlTools_icon_model()

drawToolModules.register([webChart_ToolType.ICON], webchart_drawlTools_icon_model)

let lastStep = 0

/** Called on every frame: paints the panels of the chart in front on which a sticker moves. */
export function webchartEmojiGifRender(): void {
  const now = performance.now()
  if (now - lastStep < frameTime) return
  lastStep = now
  const main = getwebchartCurrentStockMainPanel()
  if (!main) return
  for (const panel of [main, ...main.child]) {
    if (_drawObjArray.some((drawing) => isMovingIn(panel, drawing))) webChart_RedrawPanel(panel)
  }
}

function isMovingIn(panel: _PanelParam, drawing: DrawObj): boolean {
  if (drawing.type !== webChart_ToolType.ICON || !drawing.draw_icon_isGif || !isDrawObjVisible(drawing, panel))
    return false
  const reach = drawing.draw_icon_size
  const isNearby = ({ x, y }: Point) => x > -reach && x < panel.width + reach && y > -reach && y < panel.height + reach
  return drawing.points.some(isNearby)
}
