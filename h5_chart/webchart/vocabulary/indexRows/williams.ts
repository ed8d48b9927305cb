/** Default settings of the Williams indicators. */
import { applyToEnum } from '../priceSource'
import { webChart_ToolType as T } from '../toolTypes'
import {
  applyTo,
  calMode,
  colour,
  digitsType,
  distanceInput,
  dottedLevel,
  type IndexRows,
  lengthInput,
  line,
} from './shared'

/**
 * Creates the parameters of the Alligator's three averages. The Gator uses the same, because it shows their distances.
 */
const alligatorOptions = () => [
  lengthInput('jawsPeriod', 'Jaws Period: ', '13'),
  distanceInput('jawsShift', 'Jaws Shift:', '8'),
  lengthInput('teethPeriod', 'Teeth Period:', '8'),
  distanceInput('teethShift', 'Teeth Shift:', '5'),
  lengthInput('lipsPeriod', 'Lips Period:', '5'),
  distanceInput('lipsShift', 'Lips Shift:', '3'),
  calMode(3),
  applyTo(applyToEnum.hl),
]

/**
 * Creates the rows anew at each call, keyed by tool type. Alligator and Gator each call
 * `alligatorOptions()`, so they start with equal parameters in separate arrays: a change to that
 * function affects both, a change to one array doesn't. The rows without a level at zero,
 * Alligator and Fractals, have null as `horizontals`, not an empty list. In the keys of BW MFI's
 * colours, the first word is the direction of the MFI and the second that of the volume, so
 * 'upDown' means a higher MFI with a lower volume. Fractals sets `lineWidth` after the spread, so
 * that 1 wins over any width from `colour`.
 */
export const williamsIndicators = (): IndexRows => ({
  [T.INDEX_WILLIAMS_AC]: {
    key: 'ac',
    name: 'AC',
    label: 'WilliamIndicatorsAC',
    introKey: 'acIntro',
    digitsType: digitsType.ADD_TWO,
    option: null,
    styleList: [colour('valueUp', 'Value Up:', '#d07980'), colour('valueDown', 'Value Down:', '#888888')],
    horizontals: [dottedLevel('0.00')],
  },
  [T.INDEX_WILLIAMS_ALLIGATOR]: {
    key: 'alligator',
    name: 'Alligator',
    label: 'WilliamIndicatorsAlligator',
    introKey: 'alligatorIntro',
    option: alligatorOptions(),
    styleList: [line('jaws', 'Jaws:', '#1890ff'), line('teeth', 'Teeth:', '#ff4d4f'), line('lips', 'Lips:', '#a0d911')],
    horizontals: null,
  },
  [T.INDEX_WILLIAMS_AO]: {
    key: 'ao',
    name: 'AO',
    label: 'WilliamIndicatorsAO',
    introKey: 'aoIntro',
    digitsType: digitsType.ADD_ONE,
    option: null,
    styleList: [colour('valueUp', 'Value Up:', '#d07980'), colour('valueDown', 'Value Down:', '#888888')],
    horizontals: [dottedLevel('0.00')],
  },
  [T.INDEX_WILLIAMS_BW_MFI]: {
    key: 'bwMfi',
    name: 'BW MFI',
    label: 'WilliamIndicatorsBWMFI',
    introKey: 'bwmfiIntro',
    option: null,
    styleList: [
      colour('upUp', 'MFI Up, Volume Up:', '#05ff02a5'),
      colour('downDown', 'MFI Down, Volume Down:', '#ffff00a5'),
      colour('upDown', 'MFI Up, Volume Down:', '#ff0200a5'),
      colour('downUp', 'MFI Down, Volume Up:', '#808080a5'),
    ],
    horizontals: [dottedLevel('0.00')],
  },
  [T.INDEX_WILLIAMS_FRACTALS]: {
    key: 'fractals',
    name: 'Fractals',
    label: 'WilliamIndicatorsFractals',
    introKey: 'fractalsIntro',
    option: null,
    styleList: [
      { ...colour('valueUp', 'Value Up:', '#f44336'), lineWidth: 1 },
      { ...colour('valueDown', 'Value Down:', '#009688'), lineWidth: 1 },
    ],
    horizontals: null,
  },
  [T.INDEX_WILLIAMS_GATOR]: {
    key: 'gator',
    name: 'Gator',
    label: 'WilliamIndicatorsGator',
    introKey: 'gatorIntro',
    digitsType: digitsType.ADD_ONE,
    option: alligatorOptions(),
    styleList: [colour('gatorUp', 'Gator Up:', '#1890ff'), colour('gatorDown', 'Gator Down:', '#ff4d4f')],
    horizontals: [dottedLevel('0.00')],
  },
})
