/** The pictures that the screens show, found by their stem: "stockLogo", "setting/ohlc_single". Most have a twin for the dark theme. */
import { useMainStore } from './stores/main'

const files = import.meta.glob<string>('./image/**/*.png', { eager: true, query: '?url&no-inline', import: 'default' })

export const pictureAddress = (stem: string): string | undefined => files[`./image/${stem}.png`]

/** The picture for the page's theme; where the dark one is missing, the light one serves both. */
export const themedPicture = (stem: string): string | undefined =>
  (useMainStore().isDark ? pictureAddress(`${stem}_dark`) : undefined) ?? pictureAddress(stem)
