/**
 * The user's preferences for charts: their options, with texts and pictures that explain them, and functions
 * that read and apply them.
 */
import { HISTORY_EVENTS, performAndRecord } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import type { ChartSettings } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { mainPanelHeights } from '../tables/chartSettings'

/** A preference of the user. The title, the tips and the labels are text keys. Labels can also be numbers. */
export interface Preference {
  readonly title: string
  readonly tips?: readonly string[]
  /** The options, in the order of their values. */
  readonly options: readonly {
    readonly value: number
    readonly label: string
    readonly picture: string
    readonly tip?: string
  }[]
  current(): number
  apply(value: number): void
  /** The type of the undo step in `HISTORY_EVENTS`. By default, this is `HABIT_SETTING_CHANGE`. */
  readonly undoStepType?: 'HABIT_SETTING_CHANGE' | 'CHANGE_REINSTATEMENT_RIGHT'
}

/** Returns the functions that read and apply a preference. For preferences that are fields of the chart settings. */
const chartSettingAccessors = (key: keyof ChartSettings): Pick<Preference, 'current' | 'apply'> => ({
  current: () => Number(useChartStore().setting[key]),
  apply: (value) => useChartStore().modifyChartSetting({ [key]: value }),
})

export const preferences = {
  adjustment: {
    title: 'chart.fuquanType',
    options: [
      { value: 0, label: 'chart.norestoration', picture: 'adjustment_none' },
      { value: 1, label: 'chart.beforrestoration', picture: 'adjustment_forward' },
    ],
    tips: ['chart.adjustmentTips1', 'chart.adjustmentTips2', 'chart.adjustmentTips3'],
    current: () => useChartStore().panelData.adjustment,
    apply: (value) => eventBus.emit('changeAdjustment', value),
    undoStepType: 'CHANGE_REINSTATEMENT_RIGHT',
  },
  kLineTime: {
    title: 'chart.kLineTime',
    options: [
      { value: 1, label: 'chart.startTime', picture: 'kLineTime', tip: 'chart.startTimeTips' },
      { value: 2, label: 'chart.endTime', picture: 'kLineTime', tip: 'chart.endTimeTips' },
    ],
    ...chartSettingAccessors('kLineTime'),
  },
  ohlcDisplay: {
    title: 'chart.ohlc',
    options: [
      { value: 1, label: 'chart.singleLine', picture: 'ohlc_single', tip: 'chart.singleLineTips' },
      { value: 2, label: 'chart.multipleLine', picture: 'ohlc_multiple', tip: 'chart.multipleLineTips' },
      { value: 3, label: 'chart.floatShow', picture: 'ohlc_float', tip: 'chart.floatShowTips' },
    ],
    ...chartSettingAccessors('ohlcDisplay'),
  },
  indDataDisplay: {
    title: 'chart.indexData',
    options: [
      { value: 1, label: 'chart.needShow', picture: 'indicatorsData_need', tip: 'chart.needShowTips' },
      { value: 2, label: 'chart.alwaysShow', picture: 'indicatorsData_always', tip: 'chart.alwaysShowTips' },
    ],
    ...chartSettingAccessors('indDataDisplay'),
  },
  periodChange: {
    title: 'chart.Duringcycleswitching',
    options: [
      { value: 1, label: 'chart.fixedToNewLine', picture: 'periodChange_new' },
      { value: 2, label: 'chart.fixedToprevLine', picture: 'periodChange_last' },
      { value: 3, label: 'chart.fixedToLeftLine', picture: 'periodChange_left' },
    ],
    ...chartSettingAccessors('periodChange'),
  },
  chartHeightLevel: {
    title: 'chart.chartHeight',
    options: mainPanelHeights.map((_, i) => ({
      value: i + 1,
      label: String(i + 1),
      picture: `chartHeight_${i + 1}`,
    })),
    tips: ['chart.chartHeightTips'],
    ...chartSettingAccessors('chartHeightLevel'),
  },
} as const satisfies Readonly<Record<string, Preference>>

export type PreferenceName = keyof typeof preferences

/** Changes a setting from one value to another. If a chart is open, this becomes an undo step. */
export function applyWithUndo<Value>(
  from: Value,
  to: Value,
  apply: (value: Value) => void,
  undoStepType: Preference['undoStepType'] = 'HABIT_SETTING_CHANGE',
): void {
  const panel = currentPanel()
  const fn = (value: unknown) => apply(value as Value)
  if (panel) performAndRecord(panel, HISTORY_EVENTS[undoStepType], { fn, from, to })
  else apply(to)
}

export function setPreference(name: PreferenceName, value: number): void {
  const preference: Preference = preferences[name]
  const previousValue = preference.current()
  if (value !== previousValue) applyWithUndo(previousValue, value, preference.apply, preference.undoStepType)
}

/** Returns the label of the chosen option. */
export const preferenceLabel = (name: PreferenceName): string | undefined => {
  const preference: Preference = preferences[name]
  return preference.options.find(({ value }) => value === preference.current())?.label
}
