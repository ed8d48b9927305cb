/**
 * The chart page's controller: answers the engine, and brings together what opens a chart and loads other bars into it. It
 * keeps no bars; those live in the engine, and the cursor of their pages in the chart store.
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
import { usePagesAtEdges } from './edgeLoaders'
import { type GetStockData, unlessFailed } from './historyLoader'
import { useOpening } from './openSymbol'
import { usePeriodChange } from './periodChange'
import { useProfileLoaders } from './profileLoaders'
import { useBarsAnew } from './reloadBars'
import { useSymbolChange } from './symbolChange'

export function useChartController(getStockData: GetStockData, replayReloadData: () => void) {
  const chart = useChartStore()
  const { panelData } = chart
  const profiles = useProfileLoaders()
  const { loadOlder, loadNewer } = usePagesAtEdges(getStockData)
  const barsAnew = useBarsAnew(getStockData)
  const { goTo, clearDataLoadNew, reloadBars } = barsAnew
  const { createPanelParam } = useOpening()
  const { changeStock, changeAdjustment, reloadSymbolAndBars } = useSymbolChange(barsAnew, replayReloadData)
  const { changePeriod } = usePeriodChange(goTo)
  /** Shows a time of the past in the middle of the view. */
  const kLineJump = (time: number) => unlessFailed(goTo({ time, at: 'middle' }))

  /** After a jump the price tells it, long before a newer page comes. */
  pageHooks.hasNewerBars = () => {
    const [, next] = currentPanel()?.x_stand_array ?? []
    return !panelData.newFinish && next?.s <= Number(useVarietyStore().stock.time)
  }

  /** The drawing or indicator that is selected for editing. */
  const editData = shallowRef<Partial<DrawObj>>({})
  /** A drawing is touched, until the next tap on blank space. */
  const drawSelected = shallowRef(false)

  function toggleFullScreen(fullType: number): void {
    if (fullType === FullType.NONE && !readStorage('alreadySelFull')) {
      chart.toggleChartFull(FullType.VERTICAL)
      eventBus.emit('showFullTypeSel')
    } else {
      chart.toggleChartFull(fullType || chart.setting.fullType)
    }
  }

  /** What the engine tells, and what it gets for an answer. Messages without a row are for others. */
  const answers: { readonly [Type in MsgType]?: (data: unknown) => unknown } = {
    [webChart_msgType.HISTORY_DATA]: loadOlder,
    [webChart_msgType.NEW_DATA]: loadNewer,
    [webChart_msgType.TOOL_DRAW_CUD]: chart.keepChange,
    [webChart_msgType.SCROLL_TO_NEW]: () => {
      // Where bars have gone away, it would come back to their time.
      if (panelData.newFinish && !panelData.spot) return true
      // Another symbol's bars stay faded.
      unlessFailed(goTo(undefined, !panelData.initLoaded))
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
    [webChart_msgType.CHART_TOUCH_MOVE]: (isMoving) => chart.noteMoving(Boolean(isMoving)),
    [webChart_msgType.RELOAD_DATA]: reloadSymbolAndBars,
    [webChart_msgType.TOGGLE_FULL_SCREEN]: (fullType) => toggleFullScreen(Number(fullType)),
    [webChart_msgType.CALC_DRAWOBJ_ITEM]: (request) => {
      profiles.getVolDistInfo(request as RangeRequest)
    },
    [webChart_msgType.CALC_PROFILES_LIST]: (request) => profiles.getVolDistList(request as RangeListRequest),
    [webChart_msgType.CALC_PROFILES_DELTA]: (request) => profiles.getDeltaVolDistInfo(request as DeltaRequest),
    [webChart_msgType.CALC_FOOTPRINT]: (request) => profiles.getVolFootPrint(request as FootprintRequest),
  }
  const onChartMsg = (type: MsgType, data?: unknown): unknown => answers[type]?.(data)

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
