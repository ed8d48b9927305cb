/** The store of the current chart, for all screens. It combines the members of the modules in this folder. */
import { defineStore } from 'pinia'
import { nextTick, ref } from 'vue'
import { type _PanelParam, webChart_ToggleFullScreen } from '../../webchart/engine'
import { callNative } from '../host/bridge'
import { FullType, fullScreenTypeOf } from '../tables/chartSettings'
import { useChartConfig } from './chartConfig'
import { useChartPeriods } from './chartPeriods'
import { useChartTemplates } from './chartTemplates'
import { usePanelData } from './panelData'
import { useCurrentChart } from './savedCharts/currentChart'
import { useUserCharts } from './savedCharts/userCharts'

const pick = <Source extends object, Name extends keyof Source>(source: Source, ...names: Name[]) =>
  Object.fromEntries(names.map((name) => [name, source[name]])) as Pick<Source, Name>

export const useChartStore = defineStore('chart', () => {
  const fullStatus = ref<FullType>(FullType.NONE)
  const panelState = usePanelData()
  const periods = useChartPeriods()
  const config = useChartConfig()
  const userCharts = useUserCharts(fullStatus)
  const currentChart = useCurrentChart(panelState, periods.currentPeriod, fullStatus, userCharts)

  function toggleChartFull(requestedType: unknown, notifiesHost = true): void {
    const fullType = fullScreenTypeOf(requestedType)
    document.body.classList.remove('full', 'full-h', 'full-v')
    if (fullType === FullType.VERTICAL) document.body.classList.add('full', 'full-v')
    if (fullType === FullType.HORIZONTAL) document.body.classList.add('full', 'full-h')
    fullStatus.value = fullType
    nextTick().then(() => webChart_ToggleFullScreen(fullType))
    if (notifiesHost) callNative('chartFullScreen', { fullType })
  }

  const members = {
    curUtc: ref<{ label: string; value: number }>(),
    crossOn: ref(false),
    currentTool: ref<number>(),
    notSupport: ref(false),
    toggleChartFull,
    ...pick(panelState, 'panelData', 'panelRevision', 'panelName', 'currentPanel', 'notifyPanelChange'),
    ...pick(panelState, 'resetLoading', 'copyLoadingState'),
    ...pick(periods, 'periodList', 'periodGroup', 'canChangePeriods', 'getPeriodByName', 'setPeriod'),
    ...pick(periods, 'getPeriodList', 'savePeriodList'),
    ...pick(config, 'setting', 'modifyChartSetting', 'getUserCollect'),
    ...pick(config.favourites, 'collectDrawList', 'collectIndexList'),
    ...pick(config.favourites, 'loadUserFavourites', 'changeFavourites', 'saveFavourites'),
    ...pick(useChartTemplates(), 'chartTempList', 'refreshChartTemplates', 'getChartTempList'),
    ...pick(userCharts, 'chartsOwner', 'panelList', 'loadUserCharts', 'fullScreenChartFor', 'changeChart'),
    ...pick(userCharts, 'reloadStoredCharts'),
    ...pick(
      userCharts.syncer,
      'chartSync',
      'switchSync',
      'applySync',
      'applyPushedCharts',
      'refreshCharts',
      'shouldFollowSymbol',
    ),
    ...pick(currentChart, 'shownVersion', 'savedChart', 'incomingChart', 'mustReplaceChart', 'isMoving', 'setMoving'),
    ...pick(
      currentChart,
      'setShownVersion',
      'resetBaseline',
      'updateBaselineSymbol',
      'currentRecord',
      'unsavedChanges',
      'saveSoon',
      'saveNow',
    ),
    ...pick(currentChart, 'setBaseline', 'clearBaseline', 'resetPanelData', 'shareChart', 'deleteChart'),
  }
  // Makes `currentPeriod` and `fullStatus` read-only. Call `setPeriod` and `toggleChartFull` to change them.
  return Object.assign(members, { currentPeriod: periods.currentPeriod, fullStatus } as const)
})

/**
 * Returns the panel of the current chart. The panel is a plain record of the engine, and must not be kept in a store.
 * To change the panel for the user, call `changePanel`. After any other change, call `notifyPanelChange`, so that
 * computed values are updated.
 */
export const currentPanel = (): Readonly<_PanelParam> | undefined => useChartStore().currentPanel()
