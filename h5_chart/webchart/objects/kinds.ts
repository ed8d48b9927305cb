/**
 * The kinds of things that lie on a chart. Each indicator, drawing tool and bar display is one module that registers
 * itself here by its codes; redraw, live update, legend, hit test and eraser look it up.
 */
import type { AxisTag } from '../paint/axisTags'
import type { _PanelParam, Drawing, DrawObj, NewDataDetail, Point, VisibleBar } from '../state/records'
import type { IndexNewDataType } from '../vocabulary/enumerations'

type Context = CanvasRenderingContext2D

/** An indicator: stateless, with its results in `indexDataMap`. Indices count bars from the newest, `width` is in device pixels. */
export interface IndexModule {
  /** The settings that the results follow from, where these aren't listed in `option`. All others are a matter of looks. */
  readonly inputs?: readonly string[]
  /** Computes the results over the window around the first visible bar. Kinds without it make theirs while they paint. */
  calc?(obj: DrawObj, firstIndex: number, width: number): void | Promise<void>
  /** Folds the changed or added newest bar into the results. */
  calcNewData?(obj: DrawObj, kind: IndexNewDataType, detail: NewDataDetail): void
  draw(ctx: Context, panel: _PanelParam, obj: DrawObj, firstIndex: number, lastIndex: number): void
  isMouseIn?(x: number, y: number, obj: DrawObj, panel: _PanelParam): boolean
  /**
   * Writes the legend's values for a bar. `rawIndex` may lie in the future as far as the series is shifted; `price` is
   * the one under the crosshair, when it shows.
   */
  calcCurrentMouseItem?(obj: DrawObj, index: number, rawIndex: number, price?: number): void
  /** What it puts on the price axis of the bars. */
  priceTags?(obj: DrawObj, panel: _PanelParam): readonly AxisTag[]
  /**
   * The event layer: a finger has come down on a chart, or on the layer itself when that is given, and closes the open
   * event. `x` and `y` in panel pixels.
   */
  close?(panel?: _PanelParam, layer?: DrawObj, x?: number, y?: number): void
  /** The event layer: a tap on it. */
  click?(x: number, y: number, layer: DrawObj, panel: _PanelParam): void
  /** Cleans up after results that name this module in `indexFileName`. */
  destroyed?(obj: DrawObj): void
}

/** Where a drawing shows anything, in the pixels of the panel. Infinite where there is no limit; what is no number hides nothing. */
export interface Bounds {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/**
 * A drawing tool. Its drawings' points, and all else that it is given and records, are in the pixels of the panel, also
 * while a drawing is made or dragged on the display canvas. Most tools only paint: points follow the finger by themselves,
 * and handles and recorded shapes are hit. What a paint changes on the canvas besides colours, line, dash and font, it puts
 * back.
 */
export interface DrawTool<Options = unknown> {
  draw(ctx: Context, drawing: Drawing<Options>, panel: _PanelParam): void
  /** One step of a drag: moves what `edit_status` names, and paints. `x` and `y` are the finger's place. */
  drawInEditMode?(
    ctx: Context,
    drawing: Drawing<Options>,
    panel: _PanelParam,
    xOffset: number,
    yOffset: number,
    x: number,
    y: number,
  ): void
  isMouseIn?(x: number, y: number, drawing: Drawing<Options>, panel: _PanelParam): boolean
  /**
   * Told by tools whose paint costs something: out of sight a drawing then takes next to nothing. `places` are its points in a
   * panel of this width; heights that aren't known yet are no numbers. Nothing for one that may show anywhere.
   */
  bounds?(drawing: Drawing<Options>, places: readonly Point[], width: number): Bounds | undefined
  /** Its tags on the price axis; nothing when it has none just now. */
  priceTags?(drawing: Drawing<Options>, panel: _PanelParam): AxisTag[] | undefined
  /** Where its handle stands, if that isn't at a point but moves the drawing as a whole. */
  grip?(drawing: Drawing<Options>, panel: _PanelParam): Point | undefined
  /** The eraser's own test; without one, `isMouseIn` serves. */
  isEraserIn?(x: number, y: number, drawing: Drawing<Options>, panel: _PanelParam): boolean
  drawFinish?(drawing: Drawing<Options>, panel: _PanelParam): void
  /** Tools that compute data from the bars: after a page of bars came, and after the newest bar changed. */
  reCalc?(drawing: Drawing<Options>, panel: _PanelParam): void
  calcNewData?(drawing: Drawing<Options>, panel: _PanelParam, kind: IndexNewDataType, detail: NewDataDetail): void
}

/** What a bar display computes for one panel; it is kept up to date like an indicator's results. */
interface DisplayResults {
  /** Its key in `indexDataMap`. */
  readonly name: string
  calc(firstIndex: number, width: number): void
  calcNewData(kind: IndexNewDataType, detail: NewDataDetail): void
}

/** A way to show the bars. */
export interface KLineRenderer {
  draw(ctx: Context, panel: _PanelParam, bars: readonly VisibleBar[], obj: DrawObj): void
  isMouseIn(x: number, y: number, obj: DrawObj, panel: _PanelParam): boolean
  /** None on a tick chart. */
  results?(panel: _PanelParam): DisplayResults | undefined
  /** Lets go of what it keeps for a panel that now shows its bars in another way; called with every paint of the other. */
  destroyed?(panel: _PanelParam): void
}

function registry<Kind>() {
  const kinds = new Map<number, Kind>()
  return {
    register(codes: readonly number[], kind: Kind): void {
      for (const code of codes) kinds.set(code, kind)
    },
    find: (code: number): Kind | undefined => kinds.get(code),
    codes: (): number[] => [...kinds.keys()],
  }
}

export const indexModules = registry<IndexModule>()
export const drawToolModules = registry<DrawTool>()
/** By `webChart_KLineType`. */
export const kLineRenderers = registry<KLineRenderer>()
