/**
 * What must be known of a drawing tool before its code has loaded: how many points it takes, where it shows, how a finger
 * may touch it. Each kind tells it in a small file beside its own (`tools/*.facts.ts`); `tools/allFacts.ts` loads them all
 * at the start.
 */
import type { _PanelParam, DrawObj, Point } from './records'

/** A tag on the price axis, at a height of the panel. */
export interface AxisTag {
  y: number
  fillColor?: string | null
}

/** Where a drawing shows anything, in the pixels of the panel. Infinite where there is no limit; what is no number hides nothing. */
export interface Bounds {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

export interface ToolFacts {
  /** How many points the user places: 1 unless it says so, 0 for any number. */
  readonly points?: number
  /** It reaches beyond its points, or is placed by other means: no range of x tells whether it shows. */
  readonly isAlwaysVisible?: boolean
  /**
   * Told for tools whose paint costs something: out of sight a drawing then takes next to nothing. `places` are its points in a
   * panel of this width; heights that aren't known yet are no numbers. Nothing for one that may show anywhere.
   */
  readonly bounds?: (drawing: DrawObj, places: readonly Point[], width: number) => Bounds | undefined
  /** It stands in every panel of its chart. */
  readonly isInAllPanels?: boolean
  /** It stands at a price, whether or not the time axis reaches its point. */
  readonly needsNoTime?: boolean
  /** A line of the free hand: its points stand at bars and fractions of a slot, since a time could not tell them apart. */
  readonly isStroke?: boolean
  /** It ends at its first point, or when the user ends it. */
  readonly canBeClosed?: boolean
  /** It holds a text, which is written when the drawing is finished and when it is tapped again. */
  readonly hasEditor?: boolean
  /** Its tags on the price axis; nothing when it has none just now. */
  readonly priceTags?: (drawing: DrawObj, panel: _PanelParam) => AxisTag[] | undefined
  /** Its price is tagged while it is dragged, too. */
  readonly tagsPrice?: boolean
  /** Its tags go with the finger that drags it. */
  readonly movesPriceTags?: boolean
  /** Its time is tagged at the foot of the chart. */
  readonly tagsTime?: boolean
  /** It is made of bars, which only main panels have: elsewhere it would be saved and never seen. */
  readonly needsBars?: boolean
  readonly isNeverHit?: boolean
  readonly isNeverDragged?: boolean
}

const factsByCode = new Map<number, ToolFacts>()
const plain: ToolFacts = {}

// The lists that the app and hosts know by name.
export const alwaysVisibleList: number[] = []
export const anchorUnlimitedList: number[] = []
export const webchart_needDragMsg_in_yaxis_tools: number[] = []
export const webchart_needDragMsg_in_xaxis_tools: number[] = []
export const webchart_intersect_allPanel_tools: number[] = []

export function describeTools(codes: readonly number[], facts: ToolFacts): void {
  const lists: readonly (readonly [fact: boolean | undefined, list: number[]])[] = [
    [facts.isAlwaysVisible, alwaysVisibleList],
    [facts.canBeClosed, anchorUnlimitedList],
    [facts.tagsPrice, webchart_needDragMsg_in_yaxis_tools],
    [facts.tagsTime, webchart_needDragMsg_in_xaxis_tools],
    [facts.tagsTime, webchart_intersect_allPanel_tools],
  ]
  for (const [fact, list] of lists) if (fact) list.push(...codes)
  for (const code of codes) factsByCode.set(code, facts)
}

export const factsOf = ({ type }: { readonly type: number }): ToolFacts => factsByCode.get(type) ?? plain

export const getDrawObjTotalPointNum = (toolType: number): number => factsOf({ type: toolType }).points ?? 1

export const isBrushStroke = (drawing: { readonly type: number }): boolean => factsOf(drawing).isStroke ?? false

export const priceTagsAtPoints = ({ points, lineColor }: DrawObj): AxisTag[] =>
  points.map(({ y }) => ({ y, fillColor: lineColor }))

/** For tools with a switch for their price label. */
export const priceTagsOnWish = (drawing: DrawObj): AxisTag[] | undefined =>
  drawing.priceLabel ? priceTagsAtPoints(drawing) : undefined
