/** Default settings of the volume indicators. */
import { webChart_ToolType as T } from '../toolTypes'
import { colour, digitsType, dottedLevel, type IndexRows, line, periodInput, solidLevel } from './shared'

/** Creates the settings that A/D and OBV share. */
const volumeLine = () => ({
  digitsType: digitsType.FIXED_ZERO,
  option: null,
  styleList: [line('line', 'Line:', '#2864ff')],
  horizontals: [],
})

/**
 * Creates the rows anew at each call, keyed by tool type. That code tells the rows apart, not
 * `key`: both Volumes rows have the key 'volumes', the same texts and the same two colours, but
 * the one for the bottom has no `digitsType` and no `horizontals`. A/D and OBV each call
 * `volumeLine()`, so they don't share one object. It is spread last, so its fields would replace
 * any of the same name written before it. `option` is null where there is nothing to enter; only
 * MFI has a period.
 */
export const volumeIndicators = (): IndexRows => ({
  [T.INDEX_TURNOVER_AD]: { key: 'ad', name: 'A/D', label: 'VolumeIndicatorsAD', introKey: 'adIntro', ...volumeLine() },
  [T.INDEX_TURNOVER_MFI]: {
    key: 'mfi',
    name: 'MFI',
    label: 'VolumeIndicatorsMFI',
    introKey: 'mfiIntro',
    option: [periodInput('14')],
    styleList: [line('line', 'Line:', '#8057c2')],
    horizontals: [dottedLevel('20.00'), dottedLevel('80.00')],
  },
  [T.INDEX_TURNOVER_OBV]: {
    key: 'obv',
    name: 'OBV',
    label: 'VolumeIndicatorsOBV',
    introKey: 'obvIntro',
    ...volumeLine(),
  },
  [T.INDEX_TURNOVER_VOLUMES]: {
    key: 'volumes',
    name: 'Volumes',
    label: 'VolumeIndicatorsVolumes',
    introKey: 'volumesIntro',
    digitsType: digitsType.FIXED_ZERO,
    option: null,
    styleList: [colour('valueUp', 'Value Up:', '#01e0af7f'), colour('valueDown', 'Value Down:', '#ef53507f')],
    horizontals: [solidLevel('0.00')],
  },
  [T.INDEX_TURNOVER_VOLUMES_IN_BOTTOM]: {
    key: 'volumes',
    name: 'Volumes',
    label: 'VolumeIndicatorsVolumes',
    introKey: 'volumesIntro',
    option: null,
    styleList: [colour('valueUp', 'Value Up:', '#01e0af7f'), colour('valueDown', 'Value Down:', '#ef53507f')],
  },
})
