/** The app's side of the chart, one store for all screens. It hands on what the files beside it keep. */
import { defineStore } from 'pinia'
import { nextTick, ref } from 'vue'
import { type _PanelParam, webChart_ToggleFullScreen } from '../../webchart/engine'
import { callNative } from '../host/bridge'
import { FullType, fullTypeOf } from '../tables/chartSettings'
import { useChartConfig } from './chartConfig'
import { useChartPeriods } from './chartPeriods'
import { useChartTemplates } from './chartTemplates'
import { usePanelData } from './panelData'
import { useChartOnShow } from './savedCharts/currentChart'
import { useUserCharts } from './savedCharts/userCharts'

const pick = <Given extends object, Name extends keyof Given>(given: Given, ...names: Name[]) =>
  Object.fromEntries(names.map((name) => [name, given[name]])) as Pick<Given, Name>

export const useChartStore = defineStore('chart', () => {
  const fullStatus = ref<FullType>(FullType.NONE)
  const panel = usePanelData()
  const periods = useChartPeriods()
  const config = useChartConfig()
  const userCharts = useUserCharts(fullStatus)
  const onShow = useChartOnShow(panel, periods.currentPeriod, fullStatus, userCharts)

  function toggleChartFull(wanted: unknown, notify = true): void {
    const fullType = fullTypeOf(wanted)
    document.body.classList.remove('full', 'full-h', 'full-v')
    if (fullType === FullType.VERTICAL) document.body.classList.add('full', 'full-v')
    if (fullType === FullType.HORIZONTAL) document.body.classList.add('full', 'full-h')
    fullStatus.value = fullType
    nextTick().then(() => webChart_ToggleFullScreen(fullType))
    if (notify) callNative('chartFullScreen', { fullType })
  }

  const shared = {
    curUtc: ref<{ label: string; value: number }>(),
    crossOn: ref(false),
    currentTool: ref<number>(),
    notSupport: ref(false),
    toggleChartFull,
    ...pick(panel, 'panelData', 'panelChanges', 'panelName', 'currentPanel', 'notePanel'),
    ...pick(panel, 'leadTo', 'loadingNow'),
    ...pick(periods, 'periodList', 'periodGroup', 'canChangePeriods', 'getPeriodByName', 'setPeriod'),
    ...pick(periods, 'getPeriodList', 'keepPeriods'),
    ...pick(config, 'setting', 'modifyChartSetting', 'getUserCollect'),
    ...pick(config.favourites, 'collectDrawList', 'collectIndexList'),
    ...pick(config.favourites, 'openUserFavourites', 'changeFavourites', 'saveFavourites'),
    ...pick(useChartTemplates(), 'chartTempList', 'askChartTempList', 'getChartTempList'),
    ...pick(userCharts, 'chartsOf', 'panelList', 'loadUserCharts', 'savedChartFor', 'changeChart'),
    ...pick(userCharts, 'readChartsAnew'),
    ...pick(userCharts.exchange, 'chartSync', 'switchSync', 'takeSync', 'takePushed', 'learnCharts', 'bringsSymbol'),
    ...pick(onShow, 'shownVersion', 'savedChart', 'arrivedChart', 'hasToGo', 'isMoving', 'noteMoving'),
    ...pick(onShow, 'noteOpened', 'noteBack', 'noteSymbol', 'currentRecord', 'unsavedChanges', 'keepChange', 'saveNow'),
    ...pick(onShow, 'noteLook', 'letGoOfChart', 'resetPanelData', 'shareChart', 'deleteChart'),
  }
  // Nobody else writes these: `setPeriod` and `toggleChartFull` do more than that.
  return Object.assign(shared, { currentPeriod: periods.currentPeriod, fullStatus } as const)
})

/**
 * The panel of the chart on show. It is the engine's plain record, which no store may hold: what a screen computes from it
 * follows once `notePanel` tells of a change. Only `changePanel` changes it for the user.
 */
export const currentPanel = (): Readonly<_PanelParam> | undefined => useChartStore().currentPanel()
