/**
 * The favourite tools and indicators on this device, as codes in an order, and what a signed-in user has done to them that
 * hasn't arrived at the server yet. Under the keys of the two lists lie those of whoever has the page. Those of other users are
 * put aside, and so are a guest's.
 */
import type { StoredTexts } from '../../storageBackup'
import { webChart_ToolType as T } from '../../webchart/engine'
import { isPlainRecord, readStorage, writeStorage } from '../storage'

const usualLists = {
  collectDrawList: [
    T.HORIZONTAL_LINE,
    T.VERTICAL_LINE,
    T.SLASH,
    T.RECTANGLE,
    T.FREE_LINE_DRAWING,
    T.LINEAR_REGRESSION_CHANNEL,
    T.FIBONACCI_RETRACEMENT_LEVELS,
    T.FIBONACCI_EXTENSION,
    T.TEXT,
  ],
  collectIndexList: [
    T.INDEX_TREND_MA,
    T.INDEX_TREND_BOLLINGER,
    T.INDEX_SHOCK_MACD,
    T.INDEX_SHOCK_RSI,
    T.INDEX_SHOCK_ATR,
    T.INDEX_SHOCK_STOCH,
    T.INDEX_TURNOVER_MFI,
    T.INDEX_TURNOVER_VOLUMES,
  ],
} as const
export type FavouriteList = keyof typeof usualLists
export const favouriteLists = Object.keys(usualLists) as FavouriteList[]

/** What the user did, one of these. Another device may have changed the same list, so what came of it here says too little. */
export interface FavouriteChange {
  readonly add?: number
  readonly remove?: number
  readonly order?: readonly number[]
  readonly clear?: true
}

export function applyChange(codes: readonly number[], { add, remove, order, clear }: FavouriteChange): number[] {
  if (clear) return []
  if (Array.isArray(order)) {
    // One that the order doesn't know keeps its place.
    const next = order.filter((code) => codes.includes(code)).values()
    return codes.map((code) => (order.includes(code) ? (next.next().value ?? code) : code))
  }
  const others = codes.filter((code) => code !== remove)
  return add === undefined || others.includes(add) ? others : [...others, add]
}

export interface UnsentChange extends FavouriteChange {
  readonly list: FavouriteList
  /** Later than the one before. */
  readonly at: number
}
const unsentKey = (user: string) => `unsentFavourites ${user}`

export function readUnsent(user: string): UnsentChange[] {
  // An older version of the page has stored a list.
  const stored = Object.values(Object(readStorage(unsentKey(user))))
  return stored.filter((change): change is UnsentChange => isPlainRecord(change)).sort((a, b) => a.at - b.at)
}
export const writeUnsent = (user: string, unsent: readonly UnsentChange[]) =>
  writeStorage(unsentKey(user), Object.fromEntries(unsent.map((change) => [change.at, change])))

export const guest = 'guest'
const ownerKey = 'favouritesOwner'
const readOwner = () => String(readStorage(ownerKey))
const asideKey = (list: FavouriteList, user: string) => `${list} ${user}`

function listAt(place: string): number[] | undefined {
  const stored = readStorage(place)
  return Array.isArray(stored) ? stored : undefined
}
export const readFavourites = (list: FavouriteList): number[] => listAt(list) ?? [...usualLists[list]]

/** Another page on this device may have gone to another user. */
export const hasLists = (user: string): boolean => readOwner() === user
export const writeFavourites = (list: FavouriteList, codes: readonly number[], user: string) =>
  writeStorage(hasLists(user) ? list : asideKey(list, user), codes)

/** Gives the lists to a user or a guest. A user who is new on this device begins with those of the guest. */
export function openFavourites(user: string): void {
  // An older version of the page has named nobody.
  const owner = readOwner() || user
  if (owner !== user) {
    for (const list of favouriteLists) {
      writeStorage(asideKey(list, owner), readFavourites(list))
      writeStorage(list, listAt(asideKey(list, user)) ?? listAt(asideKey(list, guest)) ?? usualLists[list])
    }
  }
  writeStorage(ownerKey, user)
}

/** Joins two storages in which different users had the lists. The second says who has them. */
export function joinFavourites(ended: StoredTexts, now: StoredTexts, before: StoredTexts): StoredTexts {
  const [last, owner] = [ended[ownerKey], now[ownerKey]]
  if (!last || !owner || last === owner) return {}
  const lists = favouriteLists.flatMap((list) => [
    [asideKey(list, last), ended[list]],
    [list, list in before ? now[list] : (ended[asideKey(list, owner)] ?? now[list])],
  ])
  return { ...Object.fromEntries(lists), [ownerKey]: owner }
}
