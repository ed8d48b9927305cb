/**
 * The default settings of every indicator: a factory that makes them anew, and the applied table, from which a new
 * indicator copies its settings and which follows what the user last saved for a kind. Neither is stored.
 */
import { extendedRows } from './indexRows/extended'
import { oscillatorsRows } from './indexRows/oscillators'
import { patternRows } from './indexRows/patterns'
import { profileRows } from './indexRows/profiles'
import { ApplyToList, CalModeList, type Figure, type IndexRows, type OptionChoice } from './indexRows/shared'
import { strategyRows } from './indexRows/strategies'
import { trendRows } from './indexRows/trend'
import { volumeRows } from './indexRows/volume'
import { williamsRows } from './indexRows/williams'

export * from './indexRows/shared'

const declaredRows = (): IndexRows => ({
  ...trendRows(),
  ...oscillatorsRows(),
  ...volumeRows(),
  ...williamsRows(),
  ...extendedRows(),
  ...patternRows(),
  ...strategyRows(),
  ...profileRows(),
})

export function webChart_IndexOptionsDefault(): IndexRows {
  const rows = declaredRows()
  for (const { option } of Object.values(rows)) {
    if (Array.isArray(option)) for (const item of option) delete item.figure
  }
  return rows
}

/** Made apart from the factory's records: the lists of choices are shared there, and nobody may change them here. */
export const webChart_IndexOptions: IndexRows = JSON.parse(JSON.stringify(webChart_IndexOptionsDefault()))

const declared = declaredRows()

/** Which numbers a parameter of this kind of indicator takes. Choices have none. */
export function figureOf(type: number, name: string): Figure | undefined {
  const option = declared[type]?.option
  return Array.isArray(option) ? option.find((item) => item.name === name)?.figure : undefined
}

/** The row of the price sources (kind 1) or of the averaging methods (kind 2) with this value. */
export function getOptionByValue(value: unknown, kind: number): OptionChoice | undefined {
  const list = kind === 1 ? ApplyToList : kind === 2 ? CalModeList : []
  return list.find((choice) => choice.value === value)
}
