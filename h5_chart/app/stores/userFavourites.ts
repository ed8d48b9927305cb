/**
 * The favourite tools and indicators of whoever has the page. A star shows at once, and stays on this device; for a signed-in
 * user it also goes to the server, where other devices change the same lists. So what was done here is kept until it can be done
 * again to what the server has by then.
 */
import { ref } from 'vue'
import { leavesOpen } from '../net/client'
import { askUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import {
  applyChange,
  type FavouriteChange,
  type FavouriteList,
  favouriteLists,
  guest,
  hasLists,
  openFavourites,
  readFavourites,
  readUnsent,
  type UnsentChange,
  writeFavourites,
  writeUnsent,
} from './favouriteChanges'
import { useMainStore } from './main'

/** Several stars in a row are saved together, ms. */
const saveDelay = 500

/** How the server names the lists. */
const fields = { collectDrawList: 'drawTool', collectIndexList: 'indicator' } as const

type Config = Awaited<ReturnType<typeof quotesApi.getUseChartConfig>>
type Unsent = readonly UnsentChange[]

/** From one sign-in or sign-out to the next. What is under way for somebody before ends. */
interface Visit {
  readonly user: string
  unsent: Unsent
  isMeeting?: boolean
  /** Something has come up since the server was last asked. */
  mustMeet?: boolean
}

/** The server keeps the user's settings beside the lists: `exchangeSettings` gets whatever it answers, and sends what it lacks. */
export function useFavourites(exchangeSettings: (config: Config, user: string) => Promise<void>) {
  const favourites = {
    collectDrawList: ref(readFavourites('collectDrawList')),
    collectIndexList: ref(readFavourites('collectIndexList')),
  }
  let visit: Visit = { user: guest, unsent: [] }
  let saving: ReturnType<typeof setTimeout> | undefined

  /** Called when somebody else has the page. */
  function openUserFavourites(): void {
    storeFavourites()
    const { isLogin, uid } = useMainStore()
    const user = isLogin ? String(uid) : guest
    openFavourites(user)
    visit = { user, unsent: readUnsent(user) }
    for (const list of favouriteLists) favourites[list].value = readOwn(list)
  }

  /** The phone may have ended the page before the list itself was stored. */
  const readOwn = (list: FavouriteList) =>
    visit.unsent.filter((change) => change.list === list).reduce(applyChange, readFavourites(list))

  // Another page of the app may change them. A star that waits to be stored here is newer.
  window.addEventListener('storage', ({ key }) => {
    // A slow database has brought back all that was stored, also what the server lacks.
    if (key === null) {
      openUserFavourites()
      meetServer()
    }
    const list = favouriteLists.find((name) => name === key)
    if (list && saving === undefined && hasLists(visit.user)) favourites[list].value = readOwn(list)
  })

  function changeFavourites(list: FavouriteList, change: FavouriteChange): void {
    favourites[list].value = applyChange(favourites[list].value, change)
    const at = Math.max(Date.now(), ...visit.unsent.map((before) => before.at + 1))
    if (visit.user !== guest) keepUnsent(visit, (unsent) => [...unsent, { ...change, list, at }])
    saveSoon()
  }

  function saveSoon(): void {
    clearTimeout(saving)
    saving = setTimeout(saveFavourites, saveDelay)
    // The host may take the page away before.
    addEventListener('pagehide', saveFavourites)
  }

  /** Another page of the app may have stored something, too. */
  function keepUnsent(own: Visit, update: (unsent: Unsent) => Unsent): void {
    own.unsent = update(own.unsent)
    writeUnsent(own.user, update(readUnsent(own.user)))
  }

  function storeFavourites(): void {
    if (saving === undefined) return
    clearTimeout(saving)
    saving = undefined
    removeEventListener('pagehide', saveFavourites)
    for (const list of favouriteLists) writeFavourites(list, favourites[list].value, visit.user)
  }

  function saveFavourites(): void {
    storeFavourites()
    meetServer()
  }

  /** Asks for the user's lists and sends what is new, until both have worked. One at a time: no save overtakes another. */
  async function meetServer(): Promise<void> {
    const own = visit
    const isWanted = () => visit === own
    own.mustMeet = true
    if (own.user === guest || own.isMeeting) return
    own.isMeeting = true
    while (own.mustMeet && isWanted()) {
      own.mustMeet = false
      await askUntilAnswered({ ask: () => exchange(own), isWanted })
    }
    own.isMeeting = false
  }

  /** Each goes up by itself: what the server doesn't take waits for the next change, and holds up no other. */
  async function exchange(own: Visit): Promise<void> {
    const config = (await quotesApi.getUseChartConfig()) ?? {}
    const parts = [
      () => exchangeSettings(config, own.user),
      ...favouriteLists.map((list) => () => exchangeList(list, config, own)),
    ]
    const lost: unknown[] = []
    for (const part of parts) {
      if (visit !== own) return
      try {
        await part()
      } catch (error) {
        if (leavesOpen(error)) lost.push(error)
        else console.warn('The server refuses a setting', error)
      }
    }
    if (lost.length > 0) throw lost[0]
  }

  async function exchangeList(list: FavouriteList, config: Config, own: Visit): Promise<void> {
    const known = config[fields[list]]
    const changes = own.unsent.filter((change) => change.list === list)
    // A user without a list on the server begins with the one on show.
    const codes = known ? changes.reduce(applyChange, known) : favourites[list].value
    // A finger may be moving one of them to another place.
    if (String(codes) !== String(favourites[list].value)) favourites[list].value = codes
    writeFavourites(list, codes, own.user)
    const isNew = known ? String(codes) !== String(known) : codes.length + changes.length > 0
    if (isNew) await quotesApi.postUserChartConfig({ [fields[list]]: codes })
    if (changes.length === 0) return
    const arrived = new Set(changes.map((change) => JSON.stringify(change)))
    keepUnsent(own, (unsent) => unsent.filter((change) => !arrived.has(JSON.stringify(change))))
  }

  return { ...favourites, openUserFavourites, changeFavourites, saveFavourites, saveSoon, meetServer }
}
