/** Rows that the panels of several families show alike. */
import { t } from '../../locales/translator'
import { fontSizeOptions } from '../../tables/chartSettings'
import { type Control, group, opacity, type StyleGroup, type StyleRow, select, ticked } from '../styleRows'

/** The ground behind a drawing, with its opacity. */
export const background = (path: string, ...more: readonly StyleRow[]): StyleGroup =>
  group(t('chart.bgControl'), ticked('showBg', t('chart.background'), opacity(path)), ...more)

export const fontSize = (path: string): Control =>
  select(
    path,
    fontSizeOptions.map(({ value }) => ({ value, label: String(value) })),
  )
