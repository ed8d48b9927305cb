/** What candles and bars share: a colour for rising and one for falling prices, and the box that a finger hits. */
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
  readonly fill: string
  readonly frame: string
}

/** A bar that closes where it opened counts as falling. */
export function risingAndFalling(panel: _PanelParam, bars: readonly VisibleBar[], obj: DrawObj): BarGroup[] {
  const theme = _getKLine_default_theme_option(panel)
  const colours = isSuperposition(obj)
    ? [obj.upColor, obj.upBorderColor, obj.downColor, obj.downBorderColor]
    : [theme.riseSolidColor, theme.riseFrameColor, theme.fallSolidColor, theme.fallFrameColor]
  const [riseFill, riseFrame, fallFill, fallFrame] = colours
  return [
    { bars: bars.filter(({ e }) => e.c > e.o), fill: riseFill, frame: riseFrame },
    { bars: bars.filter(({ e }) => !(e.c > e.o)), fill: fallFill, frame: fallFrame },
  ]
}

/** Hits the box from a bar's high to its low. */
export function isMouseOnHighLow(x: number, y: number, obj: DrawObj, panel: _PanelParam): boolean {
  const scale = panelScale(panel)
  const width = _kLineXaxisPointWithItemWidth(panel)
  const isHit = visibleBars(panel).some(({ x: index, e }) => {
    const top = scale.y(e.h)
    return isMouseOnRect(x, y, scale.x(index) - width / 2, top, width, scale.y(e.l) - top)
  })
  if (isHit) _kLine_set_cursor_point(obj)
  return isHit
}
