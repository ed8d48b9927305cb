/**
 * The app's side of the chart, one store for all screens: what it is made of stands in the files beside it that begin with
 * "chart", and in `panelData.ts`.
 */
import { defineStore } from 'pinia'
import { nextTick, ref } from 'vue'
import { type _PanelParam, webChart_ToggleFullScreen } from '../../webchart/engine'
import { callNative } from '../host/bridge'
import { FullType, fullTypeOf } from '../tables/chartSettings'
import { useChartConfig } from './chartConfig'
import { useChartPeriods } from './chartPeriods'
import { useChartTemplates } from './chartTemplates'
import { usePanelData } from './panelData'
import { useChartOnShow } from './savedCharts/chartOnShow'

export const useChartStore = defineStore('chart', () => {
  const panel = usePanelData()
  const { currentPeriod, ...periods } = useChartPeriods()
  const fullStatus = ref<FullType>(FullType.NONE)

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
    panelData: panel.panelData,
    panelChanges: panel.panelChanges,
    panelName: panel.panelName,
    currentPanel: panel.currentPanel,
    notePanel: panel.notePanel,
    ...periods,
    ...useChartConfig(),
    ...useChartTemplates(),
    ...useChartOnShow(panel, currentPeriod, fullStatus),
  }
  // Nobody else writes these: `setPeriod` and `toggleChartFull` do more than that.
  return Object.assign(shared, { currentPeriod, fullStatus } as const)
})

/**
 * The panel of the chart on show. It is the engine's plain record, which no store may hold: what a screen computes from it
 * follows once `notePanel` tells of a change. Only `changePanel` changes it for the user.
 */
export const currentPanel = (): Readonly<_PanelParam> | undefined => useChartStore().currentPanel()
