/**
 * The topics of special trainings: events that moved the markets, and chart patterns. The tabs `importantEvent.vue` and
 * `classicForm.vue` show them.
 */
import { eventBus } from '../../eventBus'
import type { EventCategory, ReplayTimes } from '../../replayRecords'
import type { Period } from '../../tables/periods'

/** The id of the category with the events that the user has marked. */
export const favouritesId = 1

/**
 * Parses the event categories, which the service sends as JSON with the events. Returns none if the JSON is damaged, so
 * that at least the events are shown.
 */
export function parseCategories(json?: string | null): readonly EventCategory[] {
  try {
    const categories: unknown = JSON.parse(json || '[]')
    return Array.isArray(categories) ? categories : []
  } catch {
    return []
  }
}

/** The `catId` that stands for all classes of chart patterns. */
export const allClassesId = 0
export const patternClasses = [
  { catId: 1, label: 'chart.class_pattern_market', description: 'chart.class_pattern_market_description' },
  { catId: 2, label: 'chart.class_pattern_reversal', description: 'chart.class_pattern_reversal_description' },
  { catId: 3, label: 'chart.class_pattern_arrange', description: 'chart.class_pattern_arrange_description' },
] as const
export type PatternClass = (typeof patternClasses)[number]

/** Text keys of the pattern names, by `formId`. */
export const patternNames: Readonly<Record<number, string>> = {
  1: 'chart.class_pattern_TRENDING',
  2: 'chart.class_pattern_CONSOLIDATING',
  3: 'chart.class_pattern_DOUBLE_TOP',
  4: 'chart.class_pattern_DOUBLE_BOTTOM',
  5: 'chart.class_pattern_TRIPLE_TOP',
  6: 'chart.class_pattern_TRIPLE_BOTTOM',
  7: 'chart.class_pattern_HEAD_AND_SHOULDERS_TOP',
  8: 'chart.class_pattern_HEAD_AND_SHOULDERS_BOTTOM',
  9: 'chart.class_pattern_ASCENDING_TRIANGLE',
  10: 'chart.class_pattern_DESCENDING_TRIANGLE',
  11: 'chart.class_pattern_SYMMETRICAL_TRIANGLE',
  12: 'chart.class_pattern_EXPANDING_TRIANGLE',
  13: 'chart.class_pattern_BULLISH_FLAG',
  14: 'chart.class_pattern_BEARISH_FLAG',
  15: 'chart.class_pattern_ASCENDING_WEDGE',
  16: 'chart.class_pattern_DESCENDING_WEDGE',
  17: 'chart.class_pattern_BULLISH_TRIANGLE_FLAG',
  18: 'chart.class_pattern_BEARISH_TRIANGLE_FLAG',
  19: 'chart.class_pattern_RECTANGLE',
  20: 'chart.class_pattern_CHANNEL',
  21: 'chart.class_pattern_ELLIOTT_WAVE',
}

/** Starts a training in a time range, with bars of the given period. */
export function startTraining(times: ReplayTimes, { name }: Readonly<Period>): void {
  eventBus.emit('replay_specialTraining', { ...times, periodName: name })
}
