/** What a request for volumes tells of its chart, and the rule that an answer counts only while the chart still shows that. */
import {
  type _PanelParam,
  getPeriodDate,
  webChart_GetMainPanelByPanel,
  webChart_GetPanelParamByName,
} from '../../webchart/engine'
import { ApiError, requestCancel } from '../net/client'
import { useReplayStore } from '../stores/replay'

const mainOf = (panel: _PanelParam) => webChart_GetMainPanelByPanel(panel) ?? panel

export function periodOf(panel: _PanelParam) {
  const { type, n } = getPeriodDate(mainOf(panel).period)
  return { period: type, periodNum: n }
}

export function symbolOf(panel: _PanelParam) {
  const { adjustment, stock } = mainOf(panel)
  return { exType: adjustment, symbolId: stock?.symbolId ?? '' }
}

/**
 * Up to when volumes are asked for, ms. The newest bar of a replay may not be over: the services know its future. Its range
 * keeps its end, and stays due.
 */
export const presentOf = (panel: _PanelParam): number =>
  mainOf(panel).isReplay ? useReplayStore().present : Number.POSITIVE_INFINITY

/** The services that keep figures for each bar need to know where the symbol's prices come from. */
export function platformOf(panel: _PanelParam): Record<string, string> {
  const platform = mainOf(panel).stock?.dataPlatform
  return platform === undefined ? {} : { dataPlatform: String(platform) }
}

interface ShownChart {
  /** Sends a request. An answer that comes too late is a cancelled request. */
  ask<Answer>(send: () => Promise<Answer>): Promise<Answer>
}

/** The chart as it is now; `settingsOf` tells what else an answer depends on. */
export function shownChart(panel: _PanelParam, settingsOf: () => string | undefined): ShownChart {
  const now = () => {
    const { exType, symbolId } = symbolOf(panel)
    const isThere = webChart_GetPanelParamByName(panel.name) === panel
    return [isThere, symbolId, exType, mainOf(panel).period, settingsOf()].join()
  }
  const before = now()
  const check = () => {
    if (now() !== before) throw new ApiError(requestCancel, '', 'The chart shows something else by now.')
  }
  return {
    async ask(send) {
      check()
      const [outcome] = await Promise.allSettled([send()])
      check()
      if (outcome.status === 'rejected') throw outcome.reason
      return outcome.value
    },
  }
}
