/** Shows a time of the past in the middle of the view. */
import { webchart_kLineJump_flash } from '../../webchart/engine'
import { dateText } from '../format/inOrder'
import { showToast } from '../host/kit'
import { t } from '../locales/translator'
import { useChartStore } from '../stores/chart'
import { clearBars, Direction, type GetStockData, moveCursor, unlessFailed } from './historyLoader'
import { barsWidth, placeView } from './view'

export function useJump(getStockData: GetStockData) {
  const chart = useChartStore()
  const flash = () => chart.panelName && webchart_kLineJump_flash.render(chart.panelName)

  /** The bars up to the time, or the first ones after it when there are none. */
  function kLineJump(time: number): void {
    moveCursor(time, { newFinish: false, fLoading: true })
    const upToTime = getStockData(
      Direction.older,
      (stage) => {
        if (stage === 'front') clearBars()
        else {
          placeView((panel) => -barsWidth(panel) / 2)
          flash()
        }
      },
      true,
    )
    upToTime?.catch(() => {
      const afterTime = getStockData(Direction.newer, (stage, bars) => {
        if (stage === 'front') {
          clearBars()
          return
        }
        placeView((panel) => {
          const newest = bars.length - barsWidth(panel) / 2 / panel.wItem
          return newest * panel.wItem - panel.wItem / 2
        })
        flash()
        const earliest = bars[bars.length - 1].t
        // After another failure than "no data", older bars may follow.
        const isTooEarly = chart.panelData.oldFinish && time < earliest
        if (isTooEarly) showToast(t('chart.earliestJump', { x: dateText(earliest, 2, chart.curUtc?.value) }))
      })
      unlessFailed(afterTime)
    })
  }

  return { kLineJump }
}
