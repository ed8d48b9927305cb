/**
 * Default settings of all indicators, in two tables. The factory settings never change. The applied settings are copied
 * into new indicators. When the user saves the settings of an indicator, the applied settings of its type change, too,
 * until the page is closed.
 */
import { extendedIndicators } from './indexRows/extended'
import { oscillators } from './indexRows/oscillators'
import { patternIndicators } from './indexRows/patterns'
import { profileIndicators } from './indexRows/profiles'
import { ApplyToList, CalModeList, type IndexRows, type NumberRange, type OptionChoice } from './indexRows/shared'
import { strategies } from './indexRows/strategies'
import { trendIndicators } from './indexRows/trend'
import { volumeIndicators } from './indexRows/volume'
import { williamsIndicators } from './indexRows/williams'

export * from './indexRows/shared'

const createIndicatorSettings = (): IndexRows => ({
  ...trendIndicators(),
  ...oscillators(),
  ...volumeIndicators(),
  ...williamsIndicators(),
  ...extendedIndicators(),
  ...patternIndicators(),
  ...strategies(),
  ...profileIndicators(),
})

export function webChart_IndexOptionsDefault(): IndexRows {
  const settings = createIndicatorSettings()
  for (const { option } of Object.values(settings)) {
    if (!Array.isArray(option)) continue
    // Ranges are never saved with a chart. `numberRangeOf` has a copy of them.
    for (const item of option) delete item.numberRange
  }
  return settings
}

/** Applied settings. Created as a deep copy, because the factory settings share their lists of choices. */
export const webChart_IndexOptions: IndexRows = JSON.parse(JSON.stringify(webChart_IndexOptionsDefault()))

const settingsWithRanges = createIndicatorSettings()

/** Returns the range of numbers that a parameter accepts, or undefined for a choice. */
export function numberRangeOf(type: number, name: string): NumberRange | undefined {
  const option = settingsWithRanges[type]?.option
  if (!Array.isArray(option)) return undefined
  return option.find((item) => item.name === name)?.numberRange
}

/** Returns the entry with this value from the price sources (`listKind` 1) or the averaging methods (2). */
export function getOptionByValue(value: unknown, listKind: number): OptionChoice | undefined {
  const lists: Readonly<Record<number, readonly OptionChoice[] | undefined>> = { 1: ApplyToList, 2: CalModeList }
  return lists[listKind]?.find((choice) => choice.value === value)
}
