/** The colours of rising and falling bars, and the hit test, for the bar displays "candles" and "bars". */
import { panelScale } from '../axes/panelScale'
import { isMouseOnRect } from '../paint/hit'
import type { _PanelParam, DrawObj, VisibleBar } from '../state/records'
import { isSuperposition } from '../vocabulary/toolTypes'
import {
  _getKLine_default_theme_option,
  _kLine_set_cursor_point,
  _kLineXaxisPointWithItemWidth,
  visibleBars,
} from './common'

export interface BarGroup {
  readonly bars: readonly VisibleBar[]
  readonly fillColor: string
  readonly frameColor: string
}

/** Divides bars into rising and falling ones, with their colours. A bar that closes at its open counts as falling. */
export function groupByDirection(panel: _PanelParam, bars: readonly VisibleBar[], obj: DrawObj): BarGroup[] {
  const theme = _getKLine_default_theme_option(panel)
  const rising = bars.filter(isRising)
  const falling = bars.filter((bar) => !isRising(bar))
  if (isSuperposition(obj)) {
    return [
      { bars: rising, fillColor: obj.upColor, frameColor: obj.upBorderColor },
      { bars: falling, fillColor: obj.downColor, frameColor: obj.downBorderColor },
    ]
  }
  return [
    { bars: rising, fillColor: theme.riseSolidColor, frameColor: theme.riseFrameColor },
    { bars: falling, fillColor: theme.fallSolidColor, frameColor: theme.fallFrameColor },
  ]
}

const isRising = ({ e: bar }: VisibleBar): boolean => bar.c > bar.o

/** Returns whether (x, y) hits the rectangle between high and low of a visible bar. */
export function hitTestBars(x: number, y: number, obj: DrawObj, panel: _PanelParam): boolean {
  const scale = panelScale(panel)
  const barWidth = _kLineXaxisPointWithItemWidth(panel)
  const isHit = visibleBars(panel).some(({ x: index, e: bar }) => {
    const left = scale.x(index) - barWidth / 2
    const top = scale.y(bar.h)
    return isMouseOnRect(x, y, left, top, barWidth, scale.y(bar.l) - top)
  })
  if (isHit) _kLine_set_cursor_point(obj)
  return isHit
}
