/**
 * Registries of the kinds of objects on a chart. Each indicator, drawing tool and bar display is a module that
 * registers itself here by its type codes. Painting, live updates, the legend, hit tests and the eraser look up the
 * module here.
 */
import type { AxisTag } from '../paint/axisTags'
import type { _PanelParam, Drawing, DrawObj, NewDataDetail, Point, VisibleBar } from '../state/records'
import type { IndexNewDataType } from '../vocabulary/enumerations'

type Context = CanvasRenderingContext2D

/**
 * A kind of indicator. Its results are in `indexDataMap`. Bar indices count from the newest bar, and
 * `canvasWidth` is in device pixels.
 */
export interface IndexModule {
  /**
   * Names of the settings that need a new calculation when they change. Default: the parameters in `option`. All other
   * settings only change the look.
   */
  readonly inputs?: readonly string[]
  /**
   * Computes the results for a range of bars around the first visible one. Indicators without `calc`
   * compute while they paint.
   */
  calc?(obj: DrawObj, firstIndex: number, canvasWidth: number): void | Promise<void>
  /** Updates the results after the newest bar has changed or a new bar has been added. */
  calcNewData?(obj: DrawObj, changeType: IndexNewDataType, detail: NewDataDetail): void
  draw(ctx: Context, panel: _PanelParam, obj: DrawObj, firstIndex: number, lastIndex: number): void
  isMouseIn?(x: number, y: number, obj: DrawObj, panel: _PanelParam): boolean
  /**
   * Writes the legend's values for a slot. `index` is the slot's bar index, or 0 for all future slots. `rawIndex` is
   * negative for future slots (-1, -2, …), as far as the series is shifted into the future. `price` is the price at the
   * crosshair, if the crosshair is visible.
   */
  calcCurrentMouseItem?(obj: DrawObj, index: number, rawIndex: number, price?: number): void
  /** Returns the tags of the indicator on the price axis. */
  priceTags?(obj: DrawObj, panel: _PanelParam): readonly AxisTag[]
  /**
   * For the event markers only: closes the dialog of an event when a touch begins. `obj`, `x` and `y` (in panel pixels)
   * are given if the touch hit an event marker.
   */
  close?(panel?: _PanelParam, obj?: DrawObj, x?: number, y?: number): void
  /** For the event markers only: opens the dialog of the tapped event. */
  click?(x: number, y: number, obj: DrawObj, panel: _PanelParam): void
  /** Cleans up results before they are deleted. Called only if the results have an `indexFileName`. */
  destroyed?(obj: DrawObj): void
}

/**
 * The area where a drawing can be visible, in panel pixels. A side without limit is infinite. A side that is unknown is
 * NaN, and never hides the drawing.
 */
export interface Bounds {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/**
 * A drawing tool. All coordinates that it gets and records are in panel pixels, also while a drawing is created or
 * dragged on the display canvas.
 *
 * Most tools only need `draw`: by default, the points of a drawing follow a drag, and its handles and recorded
 * shapes can be hit. `draw` may change the colours, line style, dash and font of the canvas, and must restore
 * everything else that it changes.
 */
export interface DrawTool<Options = unknown> {
  draw(ctx: Context, drawing: Drawing<Options>, panel: _PanelParam): void
  /**
   * Applies one step of a drag to the part that is named in `edit_status`, and paints the drawing. `x` and
   * `y` are the touch point.
   */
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
   * Returns the area where the drawing can be visible, or undefined if it may be visible anywhere. If this area is
   * outside the panel, the drawing isn't painted. Define this function for tools that are slow to paint.
   *
   * `positions` are the drawing's points in a panel of this width. A y that isn't known yet is NaN.
   */
  bounds?(drawing: Drawing<Options>, positions: readonly Point[], width: number): Bounds | undefined
  /** Returns the drawing's tags on the price axis, or undefined if it has none at the moment. */
  priceTags?(drawing: Drawing<Options>, panel: _PanelParam): AxisTag[] | undefined
  /** Returns the position of the handle that moves the whole drawing, if that handle isn't at one of the points. */
  moveHandle?(drawing: Drawing<Options>, panel: _PanelParam): Point | undefined
  /** Hit test of the eraser. Without it, the eraser uses `isMouseIn`. */
  isEraserIn?(x: number, y: number, drawing: Drawing<Options>, panel: _PanelParam): boolean
  /** Called when a new drawing is finished. */
  drawFinish?(drawing: Drawing<Options>, panel: _PanelParam): void
  /** For tools that compute data from the bars: called after each batch of bars. */
  reCalc?(drawing: Drawing<Options>, panel: _PanelParam): void
  /** For tools that compute data from the bars: called after the newest bar has changed or a new bar has been added. */
  calcNewData?(drawing: Drawing<Options>, panel: _PanelParam, changeType: IndexNewDataType, detail: NewDataDetail): void
}

/**
 * Computes the data that a bar display (a way to show the bars) needs for one panel. The data is kept up to date like
 * the results of an indicator.
 */
export interface DisplayCalculator {
  /** Key of the data in `indexDataMap`. */
  readonly name: string
  calc(firstIndex: number, canvasWidth: number): void
  calcNewData(changeType: IndexNewDataType, detail: NewDataDetail): void
}

/** A way to display the bars, such as candlesticks. */
export interface KLineRenderer {
  draw(ctx: Context, panel: _PanelParam, bars: readonly VisibleBar[], obj: DrawObj): void
  isMouseIn(x: number, y: number, obj: DrawObj, panel: _PanelParam): boolean
  /** Only for bar displays that compute data. Returns undefined on tick charts. */
  calculator?(panel: _PanelParam): DisplayCalculator | undefined
  /**
   * Deletes the data that this bar display keeps for a panel. Called with each paint while the panel
   * uses another bar display.
   */
  destroyed?(panel: _PanelParam): void
}

function createRegistry<Module>() {
  const modules = new Map<number, Module>()
  return {
    register(types: readonly number[], module: Module): void {
      for (const type of types) modules.set(type, module)
    },
    find: (type: number): Module | undefined => modules.get(type),
    types: (): number[] => [...modules.keys()],
  }
}

export const indexModules = createRegistry<IndexModule>()
export const drawToolModules = createRegistry<DrawTool>()
/** Bar displays by `webChart_KLineType`. */
export const kLineRenderers = createRegistry<KLineRenderer>()
