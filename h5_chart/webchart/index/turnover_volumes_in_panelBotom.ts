/** Low volume bars at the foot of the chart, behind the candles. A switch of the chart turns them on; nobody can take them. */

import { getXValueByIdx } from '../axes/viewport'
import { getElementsFrom } from '../bars/barStore'
import { getStyleFromIndexObj } from '../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../objects/kinds'
import { plotArea } from '../paint/geometry'
import { setContext } from '../paint/lineStyle'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

/** The highest bar's height in cells of the grid. */
const cells = 2
/** Half opaque, whatever the colour's own opacity. */
const half = '80'

export const index_turnover_volumes_in_panelBotom: IndexModule = {
  draw(ctx, panel, obj, firstIndex, lastIndex) {
    const first = Math.max(firstIndex, 0)
    const bars = getElementsFrom(panel.name, first, lastIndex + 2)
    let highest = 0
    for (const { v } of bars) if (v > highest) highest = v
    if (bars.length < 2 || highest === 0) return
    const { bottom } = plotArea(panel)
    const { valueUp, valueDown } = getStyleFromIndexObj(obj)
    const width = panel.wItemRect
    for (const [style, isUp] of [
      [valueUp, true],
      [valueDown, false],
    ] as const) {
      setContext(ctx, { fillStyle: style.lineColor.slice(0, 7) + half })
      bars.forEach(({ v }, k) => {
        if (v > (bars[k + 1]?.v ?? Number.POSITIVE_INFINITY) !== isUp) return
        const height = (v / highest) * cells * panel.hItemFixed
        const left = Math.trunc(getXValueByIdx(first + k, panel) - width / 2)
        ctx.fillRect(left, Math.trunc(bottom - height), width, Math.trunc(height))
      })
    }
  },
}

indexModules.register([T.INDEX_TURNOVER_VOLUMES_IN_BOTTOM], index_turnover_volumes_in_panelBotom)
