/**
 * The kinds of things that lie on a chart. Each indicator, drawing tool and bar display is one module that registers
 * itself here by its codes; redraw, live update, legend, hit test and eraser look it up. A new kind is one new file and
 * one line.
 */
import type { _PanelParam, DrawObj, NewDataDetail, VisibleBar } from '../state/records'
import type { IndexNewDataType } from '../vocabulary/enumerations'

type Context = CanvasRenderingContext2D

/** An indicator: stateless, with its results in `indexDataMap`. Indices count bars from the newest, `width` is in device pixels. */
export interface IndexModule {
  /** Computes the results over the window around the first visible bar. */
  calc(obj: DrawObj, firstIndex: number, width: number): void
  /** Profiles compute here instead of in `calc`. */
  init?(obj: DrawObj, firstIndex: number, width: number): void | Promise<void>
  /** Folds the changed or added newest bar into the results. */
  calcNewData(obj: DrawObj, kind: IndexNewDataType, detail?: NewDataDetail | NewDataDetail['point']): void
  draw(ctx: Context, panel: _PanelParam, obj: DrawObj, firstIndex: number, lastIndex: number): void
  isMouseIn(x: number, y: number, obj: DrawObj, panel: _PanelParam): boolean
  /** Writes the legend's values for a bar; profiles get the price under the crosshair in place of the raw index. */
  calcCurrentMouseItem?(obj: DrawObj, index: number, rawIndexOrPrice: number): void
  destroyed?(obj: DrawObj): void
}

/** A drawing tool. Points come in the pixels of the canvas in use. */
export interface DrawTool {
  draw(ctx: Context, obj: DrawObj, panel: _PanelParam): void
  /** One step of a drag: moves what `edit_status` names, then paints. */
  drawInEditMode?(
    ctx: Context,
    obj: DrawObj,
    panel: _PanelParam,
    xOffset: number,
    yOffset: number,
    x?: number,
    y?: number,
  ): void
  isMouseIn?(x: number, y: number, obj: DrawObj, panel: _PanelParam): boolean
  /** The eraser's own test; without one, `isMouseIn` serves. */
  isEraserIn?(x: number, y: number, obj: DrawObj, panel: _PanelParam): boolean
  drawFinish?(obj: DrawObj, panel: _PanelParam): void
}

/** A way to show the bars. */
export interface KLineRenderer {
  draw(ctx: Context, panel: _PanelParam, bars: readonly VisibleBar[], obj: DrawObj): void
  isMouseIn(x: number, y: number, obj: DrawObj, panel: _PanelParam): boolean
}

function registry<Kind>() {
  const kinds = new Map<number, Kind>()
  return {
    register(codes: readonly number[], kind: Kind): void {
      for (const code of codes) kinds.set(code, kind)
    },
    find: (code: number): Kind | undefined => kinds.get(code),
  }
}

export const indexModules = registry<IndexModule>()
export const drawToolModules = registry<DrawTool>()
/** By `webChart_KLineType`. */
export const kLineRenderers = registry<KLineRenderer>()
