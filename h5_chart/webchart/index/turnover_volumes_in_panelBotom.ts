/**
 * Small volume bars at the bottom of the chart, behind the candles. They are switched on in the settings of the
 * chart, and can't be selected.
 */

import { getXValueByIdx } from '../axes/viewport'
import { getElementsFrom } from '../bars/barStore'
import { getStyleFromIndexObj } from '../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../objects/kinds'
import { plotArea } from '../paint/geometry'
import { setContext } from '../paint/lineStyle'
import type { KLinePoint } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

/** Height of the highest bar, in grid cells. */
const maxCells = 2
/** The alpha digits of the bars' colour: half opaque, whatever the opacity of the chosen colour. */
const halfOpacity = '80'

/** Returns false for the oldest bar, which has no previous one. */
const hasRisingVolume = (bar: KLinePoint, previousBar: KLinePoint | undefined): boolean =>
  bar.v > (previousBar?.v ?? Number.POSITIVE_INFINITY)

export const index_turnover_volumes_in_panelBotom: IndexModule = {
  draw(ctx, panel, obj, firstIndex, lastIndex) {
    const firstBarIndex = Math.max(firstIndex, 0)
    // Includes one more bar, because the oldest visible bar is compared with it. It is painted, too, left of the view.
    const bars = getElementsFrom(panel.name, firstBarIndex, lastIndex + 2)
    let maxVolume = 0
    for (const { v } of bars) if (v > maxVolume) maxVolume = v
    if (bars.length < 2 || maxVolume === 0) return

    const { bottom } = plotArea(panel)
    const { valueUp, valueDown } = getStyleFromIndexObj(obj)
    const width = panel.wItemRect
    // Paints first the bars with a rising volume, then the others, so that each colour is set only once.
    for (const isRising of [true, false]) {
      const { lineColor } = isRising ? valueUp : valueDown
      setContext(ctx, { fillStyle: lineColor.slice(0, 7) + halfOpacity })
      for (let k = 0; k < bars.length; k++) {
        if (hasRisingVolume(bars[k], bars[k + 1]) !== isRising) continue

        const height = (bars[k].v / maxVolume) * maxCells * panel.hItemFixed
        const left = Math.trunc(getXValueByIdx(firstBarIndex + k, panel) - width / 2)
        ctx.fillRect(left, Math.trunc(bottom - height), width, Math.trunc(height))
      }
    }
  },
}

indexModules.register([T.INDEX_TURNOVER_VOLUMES_IN_BOTTOM], index_turnover_volumes_in_panelBotom)
