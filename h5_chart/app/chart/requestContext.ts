/**
 * Creates the parameters of requests for volumes, and rejects responses that arrive when the chart has already changed.
 * Used by the loaders of volume profiles, volume deltas and the footprint.
 */
import {
  type _PanelParam,
  getPeriodDate,
  webChart_GetMainPanelByPanel,
  webChart_GetPanelParamByName,
} from '../../webchart/engine'
import { ApiError, requestCancel } from '../net/client'
import { useReplayStore } from '../stores/replay'

const mainPanelOf = (panel: _PanelParam) => webChart_GetMainPanelByPanel(panel) ?? panel

export function periodParams(panel: _PanelParam) {
  const { type, n } = getPeriodDate(mainPanelOf(panel).period)
  return { period: type, periodNum: n }
}

export function symbolParams(panel: _PanelParam) {
  const { adjustment, stock } = mainPanelOf(panel)
  return { exType: adjustment, symbolId: stock?.symbolId ?? '' }
}

/**
 * Returns the time (ms) up to which volumes may be requested. In a replay, this is the replay time, because the
 * services also know the later volumes of an incomplete newest bar. Callers limit only the request to this time. The
 * bar keeps its end, so that its remaining volumes are requested later.
 */
export const maxVolumeTime = (panel: _PanelParam): number =>
  mainPanelOf(panel).isReplay ? useReplayStore().present : Number.POSITIVE_INFINITY

/**
 * Returns the request header that tells the services where the symbol's prices come from. Services with
 * volumes for each bar need it.
 */
export function platformHeaders(panel: _PanelParam): Record<string, string> {
  const platform = mainPanelOf(panel).stock?.dataPlatform
  return platform === undefined ? {} : { dataPlatform: String(platform) }
}

interface RequestGuard {
  /** Sends a request. Rejects like a cancelled request if the chart has changed before or during the request. */
  request<Result>(send: () => Promise<Result>): Promise<Result>
}

/**
 * Creates a guard for requests whose responses depend on the symbol, the price adjustment and the period of the chart.
 * The guard rejects responses that arrive after one of these has changed. `getSettingsKey` returns a text that
 * identifies all other settings on which the responses depend.
 */
export function createRequestGuard(panel: _PanelParam, getSettingsKey: () => string | undefined): RequestGuard {
  const chartStateKey = () => {
    const { exType, symbolId } = symbolParams(panel)
    const isOpen = webChart_GetPanelParamByName(panel.name) === panel
    return [isOpen, symbolId, exType, mainPanelOf(panel).period, getSettingsKey()].join()
  }
  const initialKey = chartStateKey()
  const throwIfChartChanged = () => {
    if (chartStateKey() !== initialKey) throw new ApiError(requestCancel, '', 'The chart shows something else by now.')
  }
  return {
    async request(sendRequest) {
      throwIfChartChanged()
      const [outcome] = await Promise.allSettled([sendRequest()])
      throwIfChartChanged()
      if (outcome.status === 'rejected') throw outcome.reason
      return outcome.value
    },
  }
}
