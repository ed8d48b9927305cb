/**
 * Functions that lower layers call but higher layers implement. Each comment ends with the folder or file
 * that sets the function when it loads. Tests set fakes. Before you add a function here, check whether its
 * caller is in the wrong layer.
 */
import type { _PanelParam } from './records'

class Services {
  /** Paints one panel at once. Set by `render/`. */
  redrawPanel: (panel: _PanelParam) => void = noop
  /** Paints a chart at once, or all charts if no panel is given. Set by `render/`. */
  refreshNow: (panel?: _PanelParam) => void = noop
  /** Stops a chart that still scrolls after the finger was lifted. Set by `input/`. */
  stopInertia: () => void = noop
  /** Cancels the drag of a drawing and moves the drawing back to where it was. Set by `input/`. */
  cancelDrawingDrag: () => void = noop
  /**
   * Call before undo or redo, and call the returned function afterwards. If panels were added or removed, it
   * restores the order and, in full screen, the heights that the chart had when it last contained exactly these
   * panels. Set by `panels/`.
   */
  captureLayout: (mainPanel: _PanelParam) => () => void = () => noop
  /** Hides the explanation of a candlestick pattern. Set by `index/`. */
  hideIntroduce: () => void = noop
  /**
   * Loads the code of indicators and drawing tools. Undefined as soon as it has loaded. Set by `loadLazyModules.ts`.
   */
  loadLazyModules?: () => Promise<unknown>
}

const noop = () => {}

export const services = new Services()
