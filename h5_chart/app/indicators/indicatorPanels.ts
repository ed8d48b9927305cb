/**
 * The settings of indicators that have more than parameters, lines and levels, described as data in `panels/`. Such a kind
 * names its panel in `componentName`; the sheet shows its groups in place of its own rows.
 */
import type { IndexOptionEntry } from '../../webchart/engine'
import { profilesDelta } from './panels/delta'
import type { IndicatorPanel } from './panels/panel'
import { profilesAAVP, profilesTPO } from './panels/profiles'
import { profilesVWAP } from './panels/vwap'

const panels: Readonly<Record<string, IndicatorPanel | undefined>> = {
  profilesAAVP,
  profilesTPO,
  profilesDelta,
  profilesVWAP,
}

export const indicatorPanelOf = ({ componentName = '' }: IndexOptionEntry): IndicatorPanel | undefined =>
  panels[componentName]
