/** The trader's chart habits: what can be chosen for each, how the choice looks, and what it does. */
import { HISTORY_EVENTS, performStep } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import type { ChartSettings } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { mainPanelHeights } from '../tables/chartSettings'

export interface Habit {
  /** Text keys. */
  readonly title: string
  readonly tips?: readonly string[]
  /** In the order of their values. A picture's name follows that of the habit. */
  readonly options: readonly {
    readonly value: number
    readonly label: string
    readonly picture: string
    readonly tip?: string
  }[]
  current(): number
  apply(value: number): void
  /** How undo knows it. */
  readonly step?: 'HABIT_SETTING_CHANGE' | 'CHANGE_REINSTATEMENT_RIGHT'
}

const stored = (key: keyof ChartSettings): Pick<Habit, 'current' | 'apply'> => ({
  current: () => Number(useChartStore().setting[key]),
  apply: (value) => useChartStore().modifyChartSetting({ [key]: value }),
})

export const habits = {
  adjustment: {
    title: 'chart.fuquanType',
    options: [
      { value: 0, label: 'chart.norestoration', picture: 'adjustment_none' },
      { value: 1, label: 'chart.beforrestoration', picture: 'adjustment_forward' },
    ],
    tips: ['chart.adjustmentTips1', 'chart.adjustmentTips2', 'chart.adjustmentTips3'],
    current: () => useChartStore().panelData.adjustment,
    apply: (value) => eventBus.emit('changeAdjustment', value),
    step: 'CHANGE_REINSTATEMENT_RIGHT',
  },
  kLineTime: {
    title: 'chart.kLineTime',
    options: [
      { value: 1, label: 'chart.startTime', picture: 'kLineTime', tip: 'chart.startTimeTips' },
      { value: 2, label: 'chart.endTime', picture: 'kLineTime', tip: 'chart.endTimeTips' },
    ],
    ...stored('kLineTime'),
  },
  ohlcDisplay: {
    title: 'chart.ohlc',
    options: [
      { value: 1, label: 'chart.singleLine', picture: 'ohlc_single', tip: 'chart.singleLineTips' },
      { value: 2, label: 'chart.multipleLine', picture: 'ohlc_multiple', tip: 'chart.multipleLineTips' },
      { value: 3, label: 'chart.floatShow', picture: 'ohlc_float', tip: 'chart.floatShowTips' },
    ],
    ...stored('ohlcDisplay'),
  },
  indDataDisplay: {
    title: 'chart.indexData',
    options: [
      { value: 1, label: 'chart.needShow', picture: 'indicatorsData_need', tip: 'chart.needShowTips' },
      { value: 2, label: 'chart.alwaysShow', picture: 'indicatorsData_always', tip: 'chart.alwaysShowTips' },
    ],
    ...stored('indDataDisplay'),
  },
  periodChange: {
    title: 'chart.Duringcycleswitching',
    options: [
      { value: 1, label: 'chart.fixedToNewLine', picture: 'periodChange_new' },
      { value: 2, label: 'chart.fixedToprevLine', picture: 'periodChange_last' },
      { value: 3, label: 'chart.fixedToLeftLine', picture: 'periodChange_left' },
    ],
    ...stored('periodChange'),
  },
  chartHeightLevel: {
    title: 'chart.chartHeight',
    options: mainPanelHeights.map((_, i) => ({
      value: i + 1,
      label: String(i + 1),
      picture: `chartHeight_${i + 1}`,
    })),
    tips: ['chart.chartHeightTips'],
    ...stored('chartHeightLevel'),
  },
} as const satisfies Readonly<Record<string, Habit>>

export type HabitName = keyof typeof habits

/** As a step for undo, on whatever chart is open. */
export function changeHabit<Value>(
  from: Value,
  to: Value,
  apply: (value: Value) => void,
  step: Habit['step'] = 'HABIT_SETTING_CHANGE',
): void {
  const panel = currentPanel()
  const fn = (value: unknown) => apply(value as Value)
  if (panel) performStep(panel, HISTORY_EVENTS[step], { fn, from, to })
  else apply(to)
}

export function chooseHabit(name: HabitName, value: number): void {
  const habit: Habit = habits[name]
  const from = habit.current()
  if (value !== from) changeHabit(from, value, habit.apply, habit.step)
}

/** The label of what is chosen, as a text key. */
export const habitLabel = (name: HabitName): string | undefined => {
  const habit: Habit = habits[name]
  return habit.options.find(({ value }) => value === habit.current())?.label
}
