/**
 * Stores the user's favourite tools and indicators on this device. Also stores the changes of a signed-in user until
 * the server has them.
 *
 * The two lists contain codes of tools and of indicators. Those of the current user or guest are stored as
 * `collectDrawList` and `collectIndexList`. The keys of all other lists also contain the user's id, or "guest".
 */
import type { StoredTexts } from '../../storageBackup'
import { webChart_ToolType as T } from '../../webchart/engine'
import { isPlainRecord, readStorage, writeStorage } from '../storage'

const defaultFavourites = {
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
export type FavouriteList = keyof typeof defaultFavourites
export const favouriteLists = Object.keys(defaultFavourites) as FavouriteList[]

/**
 * One change of a favourites list by the user. Exactly one of the fields is set. Changes are stored in addition to the
 * new list, because another device may have changed the list, too.
 */
export interface FavouriteChange {
  readonly add?: number
  readonly remove?: number
  readonly order?: readonly number[]
  readonly clear?: true
}

export function applyChange(codes: readonly number[], { add, remove, order, clear }: FavouriteChange): number[] {
  if (clear) return []
  if (Array.isArray(order)) {
    // Codes that `order` doesn't contain keep their positions.
    const reordered = order.filter((code) => codes.includes(code)).values()
    return codes.map((code) => (order.includes(code) ? (reordered.next().value ?? code) : code))
  }
  const remaining = codes.filter((code) => code !== remove)
  return add === undefined || remaining.includes(add) ? remaining : [...remaining, add]
}

export interface UnsentChange extends FavouriteChange {
  readonly list: FavouriteList
  /** Time of the change, ms. Always later than that of the previous unsent change. */
  readonly at: number
}
const unsentKey = (user: string) => `unsentFavourites ${user}`

export function readUnsentChanges(user: string): UnsentChange[] {
  // Also reads the array that an older release has stored.
  const stored = Object.values(Object(readStorage(unsentKey(user))))
  return stored.filter((change): change is UnsentChange => isPlainRecord(change)).sort((a, b) => a.at - b.at)
}
export const writeUnsentChanges = (user: string, unsent: readonly UnsentChange[]) =>
  writeStorage(unsentKey(user), Object.fromEntries(unsent.map((change) => [change.at, change])))

/** Used instead of a user id when nobody is signed in. */
export const guest = 'guest'
const ownerKey = 'favouritesOwner'
const readFavouritesOwner = () => String(readStorage(ownerKey))
const userListKey = (listName: FavouriteList, user: string) => `${listName} ${user}`

function readList(key: string): number[] | undefined {
  const stored = readStorage(key)
  return Array.isArray(stored) ? stored : undefined
}
export const readFavourites = (listName: FavouriteList): number[] =>
  readList(listName) ?? [...defaultFavourites[listName]]

/** Whether the current lists are those of `user`. Another page of the app may have switched to another user. */
export const ownsStoredLists = (user: string): boolean => readFavouritesOwner() === user
export const writeFavourites = (listName: FavouriteList, codes: readonly number[], user: string) =>
  writeStorage(ownsStoredLists(user) ? listName : userListKey(listName, user), codes)

/**
 * Makes the lists of `newOwner` the current ones, and stores the previous user's lists under that user's keys. A user
 * without lists on this device gets a copy of the guest's.
 */
export function switchFavouritesOwner(newOwner: string): void {
  // An older release didn't store the owner of the lists.
  const previousOwner = readFavouritesOwner() || newOwner
  if (previousOwner !== newOwner) {
    for (const listName of favouriteLists) {
      writeStorage(userListKey(listName, previousOwner), readFavourites(listName))
      writeStorage(
        listName,
        readList(userListKey(listName, newOwner)) ??
          readList(userListKey(listName, guest)) ??
          defaultFavourites[listName],
      )
    }
  }
  writeStorage(ownerKey, newOwner)
}

/**
 * Merges the favourites of two users while the local storage is restored from its backup. `current` is the local
 * storage before it is restored, and its user remains the current one. `original` has the previous texts of entries
 * that were changed before the backup was loaded. Returns no changes unless the storages belong to different users.
 */
export function mergeFavourites(backup: StoredTexts, current: StoredTexts, original: StoredTexts): StoredTexts {
  const [backupOwner, currentOwner] = [backup[ownerKey], current[ownerKey]]
  if (!backupOwner || !currentOwner || backupOwner === currentOwner) return {}
  const entries = favouriteLists.flatMap((listName) => [
    [userListKey(listName, backupOwner), backup[listName]],
    [
      listName,
      listName in original ? current[listName] : (backup[userListKey(listName, currentOwner)] ?? current[listName]),
    ],
  ])
  return { ...Object.fromEntries(entries), [ownerKey]: currentOwner }
}
