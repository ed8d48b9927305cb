/**
 * The pictures of the screens. Their names are paths without an extension, such as "stockLogo" or
 * "setting/ohlc_single". Most pictures also exist for the dark theme.
 */
import { useMainStore } from './stores/main'

const files = import.meta.glob<string>('./image/**/*.png', { eager: true, query: '?url&no-inline', import: 'default' })

export const bundledPictureUrl = (name: string): string | undefined => files[`./image/${name}.png`]

/**
 * Returns the URL of a picture for the current theme. Without a dark version, the light one is used for both themes.
 */
export const themedPictureUrl = (name: string): string | undefined =>
  (useMainStore().isDark ? bundledPictureUrl(`${name}_dark`) : undefined) ?? bundledPictureUrl(name)
