/**
 * The controller of the chart page. Handles the messages of the engine, and combines the modules that open symbols and
 * load bars. Bars are stored in the engine, and the state of their loading in the chart store.
 */
import { shallowRef } from 'vue'
import {
  type DeltaRequest,
  type DrawObj,
  type FootprintRequest,
  type MsgType,
  page as pageHooks,
  type RangeListRequest,
  type RangeRequest,
  webChart_msgType,
} from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { readStorage } from '../storage'
import { currentPanel, useChartStore } from '../stores/chart'
import { useVarietyStore } from '../stores/variety'
import { FullType } from '../tables/chartSettings'
import { useEdgeLoaders } from './edgeLoaders'
import { type GetStockData, ignoreFailure } from './historyLoader'
import { useSymbolOpener } from './openSymbol'
import { usePeriodChange } from './periodChange'
import { useProfileLoaders } from './profileLoaders'
import { useBarReloader } from './reloadBars'
import { useSymbolChange } from './symbolChange'

export function useChartController(getStockData: GetStockData, replayReloadData: () => void) {
  const chart = useChartStore()
  const { panelData } = chart
  const profiles = useProfileLoaders()
  const { loadOlder, loadNewer } = useEdgeLoaders(getStockData)
  const barReloader = useBarReloader(getStockData)
  const { loadBarsAt, clearDataLoadNew, reloadBars } = barReloader
  const { createPanelParam } = useSymbolOpener()
  const { changeStock, changeAdjustment, reloadSymbolAndBars } = useSymbolChange(barReloader, replayReloadData)
  const { changePeriod } = usePeriodChange(loadBarsAt)
  /** Loads the bars around `time` and centres that time. */
  const kLineJump = (time: number) => ignoreFailure(loadBarsAt({ time, position: 'middle' }))

  // Whether there are newer bars than the loaded ones. The time of the latest price shows this at once. After a jump,
  // the newer bars themselves are loaded much later.
  pageHooks.hasNewerBars = () => {
    const [, nextSlot] = currentPanel()?.x_stand_array ?? []
    return !panelData.newFinish && nextSlot?.s <= Number(useVarietyStore().stock.time)
  }

  /** The drawing or indicator that is selected for editing. */
  const editData = shallowRef<Partial<DrawObj>>({})
  /** True from a touch of a drawing until the next tap on blank space. */
  const drawSelected = shallowRef(false)

  function toggleFullScreen(fullType: number): void {
    if (fullType === FullType.NONE && !readStorage('alreadySelFull')) {
      chart.toggleChartFull(FullType.VERTICAL)
      eventBus.emit('showFullTypeSel')
    } else {
      chart.toggleChartFull(fullType || chart.setting.fullType)
    }
  }

  /** Whether the engine requests bars of an overlaid symbol. The host that has overlaid it must add them. */
  const isForOverlay = (request: unknown): boolean => Boolean(Object(request).symbolId)

  /**
   * Maps types of engine messages to their handlers. The engine receives what the handler returns. Other modules
   * handle the remaining types.
   */
  const messageHandlers: { readonly [Type in MsgType]?: (data: unknown) => unknown } = {
    [webChart_msgType.HISTORY_DATA]: (request) => isForOverlay(request) || loadOlder(),
    [webChart_msgType.NEW_DATA]: (request) => isForOverlay(request) || loadNewer(),
    [webChart_msgType.TOOL_DRAW_CUD]: chart.saveSoon,
    [webChart_msgType.SCROLL_TO_NEW]: () => {
      // If the newest bars are loaded, the engine only has to scroll to them. But a chart with a `viewTarget` is still
      // loading the bars at another time, and would move there afterwards.
      if (panelData.newFinish && !panelData.viewTarget) return true
      // Until the first batch arrives, the old bars stay faded, because they may belong to another symbol.
      ignoreFailure(loadBarsAt(undefined, !panelData.initLoaded))
      return undefined
    },
    [webChart_msgType.TOOL_DRAW_OBJ_SELECTED]: (obj) => {
      editData.value = obj as DrawObj
    },
    [webChart_msgType.TOUCH_DRAW_OBJ]: () => {
      drawSelected.value = true
    },
    [webChart_msgType.CLICK_BLANK_SPACE]: () => {
      editData.value = {}
      drawSelected.value = false
    },
    [webChart_msgType.TOGGLE_MOUSE_CROSS]: (isOn) => {
      chart.crossOn = Boolean(isOn)
    },
    [webChart_msgType.CHART_TOUCH_MOVE]: (isMoving) => chart.setMoving(Boolean(isMoving)),
    [webChart_msgType.RELOAD_DATA]: reloadSymbolAndBars,
    [webChart_msgType.TOGGLE_FULL_SCREEN]: (fullType) => toggleFullScreen(Number(fullType)),
    [webChart_msgType.CALC_DRAWOBJ_ITEM]: (request) => {
      profiles.getVolDistInfo(request as RangeRequest)
    },
    [webChart_msgType.CALC_PROFILES_LIST]: (request) => profiles.getVolDistList(request as RangeListRequest),
    [webChart_msgType.CALC_PROFILES_DELTA]: (request) => profiles.getDeltaVolDistInfo(request as DeltaRequest),
    [webChart_msgType.CALC_FOOTPRINT]: (request) => profiles.getVolFootPrint(request as FootprintRequest),
  }
  const onChartMsg = (type: MsgType, data?: unknown): unknown => messageHandlers[type]?.(data)

  return {
    editData,
    drawSelected,
    onChartMsg,
    createPanelParam,
    clearDataLoadNew,
    reloadBars,
    changeStock,
    changeAdjustment,
    kLineJump,
    changePeriod,
  }
}
