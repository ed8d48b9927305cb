/** Default settings of the indicators that belong to no other group, such as GMMA and ZigZag. */
import { webChart_LineType } from '../enumerations'
import { applyToEnum } from '../priceSource'
import { primaryColor } from '../primaryColor'
import { webChart_ToolType as T } from '../toolTypes'
import {
  applyTo,
  calMode,
  colour,
  countInput,
  deviationInput,
  type IndexRows,
  lengthInput,
  line,
  periodInput,
  shiftInput,
} from './shared'

/**
 * Builds four rows keyed by tool type number, afresh on each call, so an edit to one result
 * doesn't reach the next. The input and style helpers from `shared` fill `option` and `styleList`.
 * GMMA and Heiken Ashi have `option: null` because they offer colours or lines but no parameters.
 * `calMode(4)` makes HMA start with the entry of value 4 in `CalModeList`, LWMA. `horizontals` is
 * null throughout, so the common settings panel offers no levels to add.
 */
export const extendedIndicators = (): IndexRows => ({
  [T.INDEX_EXTEND_GMMA]: {
    key: 'gmma',
    name: 'GMMA',
    label: 'OtherGMMA',
    introKey: 'gmmaIntro',
    option: null,
    styleList: [line('short', 'Short:', '#018100a5'), line('long', 'Long:', '#ff0100a5')],
    horizontals: null,
  },
  [T.INDEX_EXTEND_HEIKEN_ASHI]: {
    key: 'heikenAshi',
    name: 'HA',
    label: 'OtherHA',
    introKey: 'haIntro',
    option: null,
    styleList: [colour('up', 'Up:', '#018100'), colour('down', 'Down:', '#ff0100')],
    horizontals: null,
  },
  [T.INDEX_EXTEND_HMA]: {
    key: 'hma',
    name: 'HMA',
    label: 'OtherHMA',
    introKey: 'hmaIntro',
    option: [periodInput(26), shiftInput(0), calMode(4), applyTo(applyToEnum.close)],
    styleList: [line('line', 'Line:', '#2864ff')],
    horizontals: null,
  },
  [T.INDEX_EXTEND_ZIGZAG]: {
    key: 'zigzag',
    name: 'ZigZag',
    label: 'OtherZigZag',
    introKey: 'zigzagIntro',
    option: [lengthInput('depth', 'Depth:', 12), deviationInput(5), countInput('backstep', 'Backstep:', 3)],
    styleList: [line('line', 'Line:', primaryColor, webChart_LineType.SOLID, 2)],
    horizontals: null,
  },
})
