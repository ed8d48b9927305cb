/**
 * Pitchforks: a median from an origin through the middle between points 2 and 3, and lines beside it at shares of the way to
 * those points. The four kinds differ in where the median begins.
 */
import { type Bounds, drawToolModules } from '../objects/kinds'
import { type Area, isBeside, isPointInPolygon, middleOf, panelArea, pastArea } from '../paint/geometry'
import type { HitSegment } from '../paint/hit'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsAround, boundsOfRays, farthestLevel } from './shared/bounds'
import { Chart_DrawTools_common_channel, firstByNumber } from './shared/classTool'
import { isOnRecordedLine, type MouseLine, recordLines } from './shared/hitLines'
import { type Level, type LineStyle, shownLevels } from './shared/levels'
import { fillBand, strokeSegments } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface StepLevel extends LineStyle {
  val: number | string
  select: boolean
}

interface PitchforkOptions {
  /** The median, and the lines that join the points. */
  channel: LineStyle & { select: boolean }
  steps: StepLevel[]
  /** Backwards, too. */
  extendLine: boolean
  showBg: boolean
  /** Percent. */
  opacity: number
}

type Pitchfork = Drawing<PitchforkOptions>

interface Tine {
  readonly style: LineStyle
  /** On the side of point 2, and on that of point 3. */
  readonly sides: readonly [HitSegment, HitSegment]
}

/** px around the points for their handles. */
const handleRoom = 300

export abstract class AndrewsPitchforkTools extends Chart_DrawTools_common_channel<PitchforkOptions> {
  /** Where the median begins. */
  protected abstract originOf(p1: Point, p2: Point): Point

  /** Before there is a third point, a line shows where the median would go, or only joins the points. */
  protected readonly startsWithRay: boolean = false

  protected renderStart(ctx: Context, { channel, points: [p1, p2] }: Pitchfork, panel: _PanelParam): void {
    strokeSegments(ctx, channel, [[p1, this.startsWithRay ? pastArea(p1, p2, panelArea(panel)) : p2]])
  }

  /** The lines that join the points, and the median; `middle` is its part from between points 2 and 3. */
  protected handleLines({ points: [p1, p2, p3] }: Pitchfork, median: HitSegment, _middle: HitSegment): HitSegment[] {
    return [[p1, p2], [p2, p3], median]
  }

  protected render(ctx: Context, drawing: Pitchfork, panel: _PanelParam): void {
    recordLines(drawing, [])
    if (drawing.points.length > 2) this.finishRender(ctx, drawing, panel)
    else if (drawing.points.length > 1) this.renderStart(ctx, drawing, panel)
    this.drawTools_create_channel_point(drawing.points)
  }

  protected finishRender(ctx: Context, drawing: Pitchfork, panel: _PanelParam): void {
    const { points, channel, showBg, opacity } = drawing
    const [p1, p2, p3] = points
    const area = panelArea(panel)
    const median = this.lineFrom(this.originOf(p1, p2), drawing, area)
    const tines = this.tinesOf(drawing, area)
    const sides = tines.flatMap((tine) => tine.sides)
    if (isBeside([...points, ...median, ...sides.flat()], area)) return

    const middle = this.lineFrom(middleOf(p2, p3), drawing, area)
    let inner: Tine['sides'] = [middle, middle]
    for (const { style, sides } of tines) {
      if (showBg) sides.forEach((side, i) => void fillBand(ctx, style, opacity / 100, inner[i], side))
      strokeSegments(ctx, style, sides)
      inner = sides
    }
    if (channel.select) strokeSegments(ctx, channel, this.handleLines(drawing, median, middle))

    const joints: HitSegment[] = [[p1, p2], [p2, p3], median]
    recordLines(drawing, [
      ...tines.flatMap(({ style, sides }) => sides.map((side): MouseLine => [...side, style.lineWidth])),
      ...joints.map((line): MouseLine => [...line, channel.lineWidth]),
    ])
  }

  /** A line in the direction of the median. */
  private lineFrom(start: Point, { points: [p1, p2, p3], extendLine }: Pitchfork, area: Area): HitSegment {
    const [origin, middle] = [this.originOf(p1, p2), middleOf(p2, p3)]
    const [dx, dy] = [middle.x - origin.x, middle.y - origin.y]
    const back = extendLine ? pastArea(start, { x: start.x - dx, y: start.y - dy }, area) : start
    return [back, pastArea(start, { x: start.x + dx, y: start.y + dy }, area)]
  }

  /** From the inside out. The median itself is no level. */
  private tinesOf(drawing: Pitchfork, area: Area): Tine[] {
    const [, p2, p3] = drawing.points
    const middle = middleOf(p2, p3)
    const levels = shownLevels(drawing.steps, 'select', 'val').filter(({ value }) => value !== 0)
    const byValue = (a: Level<StepLevel>, b: Level<StepLevel>): number => a.value - b.value
    return firstByNumber(levels, 'value')
      .sort(byValue)
      .map(({ value, style }) => {
        const towards = ({ x, y }: Point): HitSegment => {
          const start = { x: middle.x + value * (x - middle.x), y: middle.y + value * (y - middle.y) }
          return this.lineFrom(start, drawing, area)
        }
        return { style, sides: [towards(p2), towards(p3)] }
      })
  }

  bounds({ steps, extendLine }: Pitchfork, places: readonly Point[], width: number): Bounds | undefined {
    const [p1, p2, p3] = places
    if (!p3) return undefined
    const [origin, middle] = [this.originOf(p1, p2), middleOf(p2, p3)]
    const far = farthestLevel(steps, 'select', 'val')
    const starts = [-far, far].map((share) => ({
      x: middle.x + share * (p2.x - middle.x),
      y: middle.y + share * (p2.y - middle.y),
    }))
    const ways = extendLine ? [1, -1] : [1]
    const rays = [origin, ...starts].flatMap((start) =>
      ways.map((way) => {
        const through = { x: start.x + way * (middle.x - origin.x), y: start.y + way * (middle.y - origin.y) }
        return [start, through] as const
      }),
    )
    return boundsOfRays(rays, boundsAround([...places, ...starts], handleRoom, handleRoom), width)
  }

  isMouseIn(x: number, y: number, drawing: Pitchfork): boolean {
    return this.mouse_isIn_point(x, y, drawing) || isOnRecordedLine(x, y, drawing)
  }

  /** The eraser takes the fork by its bands, too. */
  isEraserIn(x: number, y: number, drawing: Pitchfork, panel: _PanelParam): boolean {
    if (this.isMouseIn(x, y, drawing)) return true
    return (
      drawing.showBg &&
      this.tinesOf(drawing, panelArea(panel)).some(
        ({ sides: [[start, end], [otherStart, otherEnd]] }) =>
          isPointInPolygon(x, y, [start, end, otherEnd, otherStart]) === 1,
      )
    )
  }
}

export class DrawTools_AndrewsPitchfork_channel extends AndrewsPitchforkTools {
  protected override readonly startsWithRay = true

  protected originOf(p1: Point): Point {
    return p1
  }
  protected override handleLines({ points: [, p2, p3] }: Pitchfork, median: HitSegment): HitSegment[] {
    return [[p2, p3], median]
  }
}

export class DrawTools_SchiffPichfork extends AndrewsPitchforkTools {
  protected originOf(p1: Point, p2: Point): Point {
    return { x: p1.x, y: middleOf(p1, p2).y }
  }
}

export class DrawTool_ModifiedSchiffPichfork extends AndrewsPitchforkTools {
  protected override readonly startsWithRay = true

  protected originOf(p1: Point, p2: Point): Point {
    return middleOf(p1, p2)
  }
}

export class DrawTool_InsidePitchforkTools extends AndrewsPitchforkTools {
  protected originOf(p1: Point, p2: Point): Point {
    return middleOf(middleOf(p1, p2), p2)
  }
  protected override handleLines({ points: [p1, p2, p3] }: Pitchfork, _: HitSegment, middle: HitSegment): HitSegment[] {
    return [[p1, p2], [p2, p3], middle, [middleOf(p1, p2), p3]]
  }
}

export const drawTools_andrewsPitchfork_channel = new DrawTools_AndrewsPitchfork_channel()
export const drawTools_schiffPichfork = new DrawTools_SchiffPichfork()
export const drawTools_modifiedSchiffPichfork = new DrawTool_ModifiedSchiffPichfork()
export const drawTools_insidePitchforkTools = new DrawTool_InsidePitchforkTools()
drawToolModules.register([T.ANDREW_S_BIFURCATION_LINE], drawTools_andrewsPitchfork_channel)
drawToolModules.register([T.SCHIFF_PITCHFORK], drawTools_schiffPichfork)
drawToolModules.register([T.MODIFIED_SCHIFF_PITCHFORK], drawTools_modifiedSchiffPichfork)
drawToolModules.register([T.INSIDE_PITCHFORK], drawTools_insidePitchforkTools)
