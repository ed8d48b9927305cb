/**
 * What a lower folder asks of a higher one. The owner fills in its entry when it loads; tests put a stand-in there. If
 * this record grows, something lives in the wrong room.
 */
import type { _PanelParam } from './records'

interface Services {
  /** Draws one panel at once (`render/`). */
  redrawPanel: (panel: _PanelParam) => void
  /** Draws a chart, or without a panel all charts, at once (`render/`). */
  refreshNow: (panel?: _PanelParam) => void
  /** Ends the coasting of a released chart (`input/`). */
  stopInertia: () => void
  /** Takes the drawing out of the hand that holds it: it stands as if no finger had taken it (`input/`). */
  letDrawingGo: () => void
  /** To be called before panels come and go with a step of the log. What it gives lays out those that stand then (`panels/`). */
  keepLayout: (mainPanel: _PanelParam) => () => void
  /** Hides the explanation of a candlestick pattern (`index/`). */
  hideIntroduce: () => void
  /** Brings the indicators and drawing tools of a page that starts without them; gone once they have come (`loadLazyModules.ts`). */
  lateKinds?: () => Promise<unknown>
}

const nothing = () => {}

export const services: Services = {
  redrawPanel: nothing,
  refreshNow: nothing,
  stopInertia: nothing,
  letDrawingGo: nothing,
  keepLayout: () => nothing,
  hideIntroduce: nothing,
}
