/**
 * The pitchforks: a median through the middle between points 2 and 3, and for each level two lines parallel to the
 * median, one on each side. The four pitchforks differ in the point where the median begins.
 */
import { type Bounds, drawToolModules } from '../objects/kinds'
import {
  type Area,
  isBesideArea,
  isPointInPolygon,
  middleOf,
  panelArea,
  pointOnLine,
  rayEndPastArea,
} from '../paint/geometry'
import type { HitSegment } from '../paint/hit'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsAround, boundsOfRays, maxVisibleLevel } from './shared/bounds'
import { uniqueByNumber } from './shared/classTool'
import { LineTool, recordHitLines } from './shared/hitLines'
import { type Level, type LineStyle, type StepLevel, visibleLevels } from './shared/levels'
import { fillBand, strokeSegments } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface PitchforkOptions {
  /** The style of the median, and of the lines that connect the points. */
  channel: LineStyle & { select: boolean }
  steps: StepLevel[]
  /** Extends the median and the lines of the levels backwards, too. */
  extendLine: boolean
  showBg: boolean
  /** The opacity of the bands in percent. */
  opacity: number
}

type Pitchfork = Drawing<PitchforkOptions>

/** The line on the side of point 2, and the line on the side of point 3. */
type LinePair = readonly [HitSegment, HitSegment]
type PitchforkLevel = Level & { readonly lines: LinePair }

/** Paints both lines of a level, and the bands between them and `innerLines`, the lines of the level before it. */
function paintLevel(ctx: Context, drawing: Pitchfork, { style, lines }: PitchforkLevel, innerLines: LinePair): void {
  if (drawing.showBg) {
    fillBand(ctx, style, drawing.opacity / 100, innerLines[0], lines[0])
    fillBand(ctx, style, drawing.opacity / 100, innerLines[1], lines[1])
  }
  strokeSegments(ctx, style, lines)
}

/** Space in px around the points for their handles. */
const handleMargin = 300

export abstract class AndrewsPitchforkTools extends LineTool<PitchforkOptions> {
  protected abstract medianStart(p1: Point, p2: Point): Point

  /** Whether the line from point 1 through point 2 is extended to the border of the panel until point 2 is placed. */
  protected readonly startsWithRay: boolean = false

  protected renderStart(ctx: Context, { channel, points: [p1, p2] }: Pitchfork, panel: _PanelParam): void {
    const end = this.startsWithRay ? rayEndPastArea(p1, p2, panelArea(panel)) : p2
    strokeSegments(ctx, channel, [[p1, end]])
  }

  /**
   * Returns the lines that are painted in the style `channel`: the connections of the points, and the
   * median. `_shortMedian` is the part of the median that begins midway between points 2 and 3. With
   * `extendLine`, it is extended backwards.
   */
  protected channelLines([p1, p2, p3]: Point[], median: HitSegment, _shortMedian: HitSegment): HitSegment[] {
    return [[p1, p2], [p2, p3], median]
  }

  protected render(ctx: Context, drawing: Pitchfork, panel: _PanelParam): void {
    recordHitLines(drawing, [])
    if (drawing.points.length > 2) this.finishRender(ctx, drawing, panel)
    else if (drawing.points.length > 1) this.renderStart(ctx, drawing, panel)
    this.drawTools_create_channel_point(drawing.points)
  }

  protected finishRender(ctx: Context, drawing: Pitchfork, panel: _PanelParam): void {
    const { points, channel: channelStyle } = drawing
    const [p1, p2, p3] = points
    const area = panelArea(panel)
    const median = this.parallelFrom(this.medianStart(p1, p2), drawing, area)
    const levels = this.visibleLevelsOf(drawing, area)
    const levelLines = levels.flatMap(({ lines }) => lines)
    // Nothing is visible.
    if (isBesideArea([...points, ...median, ...levelLines.flat()], area)) return

    // The part of the median that begins between points 2 and 3, like the lines of the levels.
    const shortMedian = this.parallelFrom(middleOf(p2, p3), drawing, area)
    // On both sides, the first level is filled up to the median, and each other one up to the level before it.
    let innerLines: LinePair = [shortMedian, shortMedian]
    for (const level of levels) {
      paintLevel(ctx, drawing, level, innerLines)
      innerLines = level.lines
    }
    if (channelStyle.select) strokeSegments(ctx, channelStyle, this.channelLines(points, median, shortMedian))

    // A touch can hit these lines even if `channelLines` doesn't paint all of them.
    const connections: HitSegment[] = [[p1, p2], [p2, p3], median]
    recordHitLines(drawing, [
      ...levels.flatMap(({ style, lines }) => lines.map((line) => ({ line, style }))),
      ...connections.map((line) => ({ line, style: channelStyle })),
    ])
  }

  /**
   * Returns the line through `start` that has the direction of the median. The line begins at `start`, unless
   * `extendLine` extends it backwards.
   */
  private parallelFrom(start: Point, { points: [p1, p2, p3], extendLine }: Pitchfork, area: Area): HitSegment {
    const medianStart = this.medianStart(p1, p2)
    const middle = middleOf(p2, p3)
    const dx = middle.x - medianStart.x
    const dy = middle.y - medianStart.y
    const end = rayEndPastArea(start, { x: start.x + dx, y: start.y + dy }, area)
    return [extendLine ? rayEndPastArea(start, { x: start.x - dx, y: start.y - dy }, area) : start, end]
  }

  /** Returns the visible levels from the inside to the outside, without the level 0, which is the median. */
  private visibleLevelsOf(drawing: Pitchfork, area: Area): PitchforkLevel[] {
    const [, p2, p3] = drawing.points
    const middle = middleOf(p2, p3)
    const levels = visibleLevels(drawing.steps, 'select', 'val').filter(({ ratio }) => ratio !== 0)
    const ascendingLevels = uniqueByNumber(levels, 'ratio').sort((a, b) => a.ratio - b.ratio)
    return ascendingLevels.map((level) => {
      const lineTowardsPoint2 = this.parallelFrom(pointOnLine(middle, p2, level.ratio), drawing, area)
      const lineTowardsPoint3 = this.parallelFrom(pointOnLine(middle, p3, level.ratio), drawing, area)
      return { ...level, lines: [lineTowardsPoint2, lineTowardsPoint3] }
    })
  }

  bounds({ steps, extendLine }: Pitchfork, positions: readonly Point[], panelWidth: number): Bounds | undefined {
    const [p1, p2, p3] = positions
    if (!p3) return undefined
    const medianStart = this.medianStart(p1, p2)
    const middle = middleOf(p2, p3)
    const dx = middle.x - medianStart.x
    const dy = middle.y - medianStart.y

    // The line of a level begins between `middle` (level 0) and point 2 or 3 (level 1), or farther out.
    const maxLevel = maxVisibleLevel(steps, 'select', 'val')
    // A negative position is on the side of point 3.
    const outerStarts = [pointOnLine(middle, p2, -maxLevel), pointOnLine(middle, p2, maxLevel)]
    const rays: HitSegment[] = []
    for (const start of [medianStart, ...outerStarts]) {
      rays.push([start, { x: start.x + dx, y: start.y + dy }])
      if (extendLine) rays.push([start, { x: start.x - dx, y: start.y - dy }])
    }
    const startBox = boundsAround([...positions, ...outerStarts], handleMargin, handleMargin)
    return boundsOfRays(rays, startBox, panelWidth)
  }

  /** Hit test of the eraser, which also hits the filled bands. */
  isEraserIn(x: number, y: number, drawing: Pitchfork, panel: _PanelParam): boolean {
    if (this.isMouseIn(x, y, drawing)) return true
    if (!drawing.showBg) return false
    return this.visibleLevelsOf(drawing, panelArea(panel)).some(({ lines }) => {
      const [[start, end], [otherStart, otherEnd]] = lines
      return isPointInPolygon(x, y, [start, end, otherEnd, otherStart])
    })
  }
}

export class DrawTools_AndrewsPitchfork_channel extends AndrewsPitchforkTools {
  protected override readonly startsWithRay = true

  protected medianStart(p1: Point): Point {
    return p1
  }
  protected override channelLines([, p2, p3]: Point[], median: HitSegment): HitSegment[] {
    return [[p2, p3], median]
  }
}

export class DrawTools_SchiffPichfork extends AndrewsPitchforkTools {
  protected medianStart(p1: Point, p2: Point): Point {
    return { x: p1.x, y: middleOf(p1, p2).y }
  }
}

export class DrawTool_ModifiedSchiffPichfork extends AndrewsPitchforkTools {
  protected override readonly startsWithRay = true

  protected medianStart(p1: Point, p2: Point): Point {
    return middleOf(p1, p2)
  }
}

export class DrawTool_InsidePitchforkTools extends AndrewsPitchforkTools {
  protected medianStart(p1: Point, p2: Point): Point {
    // Three quarters of the way from point 1 to point 2.
    return middleOf(middleOf(p1, p2), p2)
  }
  protected override channelLines([p1, p2, p3]: Point[], _: HitSegment, shortMedian: HitSegment): HitSegment[] {
    return [[p1, p2], [p2, p3], shortMedian, [middleOf(p1, p2), p3]]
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
