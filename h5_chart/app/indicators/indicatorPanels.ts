/**
 * The settings of indicators that have more than parameters, lines and levels, described as data in `panels/`. Such a kind
 * names its panel in `componentName`; the sheet shows its groups in place of its own rows.
 */
import type { IndexOptionEntry } from '../../webchart/engine'
import type { StyleGroup } from '../drawing/styleRows'
import { profilesVWAP } from './panels/averages'
import { profilesDelta } from './panels/delta'
import { profilesAAVP, profilesTPO } from './panels/profiles'

export type SettingsTab = 'option' | 'styleList' | 'horizontals'

/** What stands in each tab. Called anew whenever a setting that it reads has changed; `decimals` are those of the price. */
export type IndicatorPanel = {
  readonly [tab in SettingsTab]?: (settings: IndexOptionEntry, decimals: number) => readonly StyleGroup[]
}

const panels: Readonly<Record<string, IndicatorPanel | undefined>> = {
  profilesAAVP,
  profilesTPO,
  profilesDelta,
  profilesVWAP,
}

export const indicatorPanelOf = ({ componentName = '' }: IndexOptionEntry): IndicatorPanel | undefined =>
  panels[componentName]
