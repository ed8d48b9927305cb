/**
 * Finds the settings panel of an indicator. Only indicators with other settings than parameters, lines and levels need
 * a panel. The panels are data in `panels/`. An indicator names its panel in `componentName`.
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
