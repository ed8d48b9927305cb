/**
 * The favourite tools and indicators of the current user.
 *
 * A change is visible at once and is stored on this device. For a signed-in user, it must also reach the server, where
 * other devices change the same lists. So each change is kept until it has been applied to the server's current list.
 */
import { ref } from 'vue'
import { isOutcomeUnknown } from '../net/client'
import { requestUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import {
  applyChange,
  type FavouriteChange,
  type FavouriteList,
  favouriteLists,
  guest,
  ownsStoredLists,
  readFavourites,
  readUnsentChanges,
  switchFavouritesOwner,
  type UnsentChange,
  writeFavourites,
  writeUnsentChanges,
} from './favouriteChanges'
import { useMainStore } from './main'

/** Changes that follow each other within this time, ms, are saved together. */
const saveDelay = 500

/** The names of the lists on the server. */
const serverFields = { collectDrawList: 'drawTool', collectIndexList: 'indicator' } as const

type ServerConfig = Awaited<ReturnType<typeof quotesApi.getUseChartConfig>>
type UnsentChanges = readonly UnsentChange[]

/** The state for one user, from sign-in to sign-out, or for a guest. A sync that began in an earlier session stops. */
interface Session {
  readonly user: string
  unsentChanges: UnsentChanges
  isSyncing?: boolean
  /** Whether a sync was requested since the last one began. */
  needsSync?: boolean
}

/**
 * Creates the part of the chart store that manages favourites. Each sync also calls `syncSettings`, because the server
 * stores the user's settings together with the favourites.
 */
export function useFavourites(syncSettings: (config: ServerConfig, user: string) => Promise<void>) {
  const favourites = {
    collectDrawList: ref(readFavourites('collectDrawList')),
    collectIndexList: ref(readFavourites('collectIndexList')),
  }
  let currentSession: Session = { user: guest, unsentChanges: [] }
  let saveTimer: ReturnType<typeof setTimeout> | undefined

  /** Shows the lists of the current user. Call after a sign-in or a sign-out. */
  function loadUserFavourites(): void {
    storePendingChanges()
    const { isLogin, uid } = useMainStore()
    const user = isLogin ? String(uid) : guest
    switchFavouritesOwner(user)
    currentSession = { user, unsentChanges: readUnsentChanges(user) }
    for (const listName of favouriteLists) favourites[listName].value = readList(listName)
  }

  /**
   * Reads a stored list and applies the unsent changes, because the phone may have closed the page before
   * the list itself was stored.
   */
  const readList = (listName: FavouriteList) =>
    currentSession.unsentChanges
      .filter((change) => change.list === listName)
      .reduce(applyChange, readFavourites(listName))

  // Shows the lists that another page of the app has changed, unless this page has a newer
  // change that isn't stored yet.
  window.addEventListener('storage', ({ key }) => {
    // The page dispatches an event without a key if lost entries of the local storage are restored after its start.
    // These entries may include unsent changes.
    if (key === null) {
      loadUserFavourites()
      syncWithServer()
    }
    const list = favouriteLists.find((name) => name === key)
    if (list && saveTimer === undefined && ownsStoredLists(currentSession.user)) favourites[list].value = readList(list)
  })

  function changeFavourites(listName: FavouriteList, change: FavouriteChange): void {
    favourites[listName].value = applyChange(favourites[listName].value, change)
    const changeTime = Math.max(Date.now(), ...currentSession.unsentChanges.map((previous) => previous.at + 1))
    if (currentSession.user !== guest)
      updateUnsentChanges(currentSession, (unsent) => [...unsent, { ...change, list: listName, at: changeTime }])
    saveSoon()
  }

  function saveSoon(): void {
    clearTimeout(saveTimer)
    saveTimer = setTimeout(saveFavourites, saveDelay)
    // The host may close the page before the timer ends.
    addEventListener('pagehide', saveFavourites)
  }

  /**
   * Updates the unsent changes, here and in the storage. The storage may also have changes of another page of the app.
   */
  function updateUnsentChanges(session: Session, update: (changes: UnsentChanges) => UnsentChanges): void {
    session.unsentChanges = update(session.unsentChanges)
    writeUnsentChanges(session.user, update(readUnsentChanges(session.user)))
  }

  function storePendingChanges(): void {
    if (saveTimer === undefined) return
    clearTimeout(saveTimer)
    saveTimer = undefined
    removeEventListener('pagehide', saveFavourites)
    for (const listName of favouriteLists) writeFavourites(listName, favourites[listName].value, currentSession.user)
  }

  function saveFavourites(): void {
    storePendingChanges()
    syncWithServer()
  }

  /**
   * Loads the user's lists and settings from the server, and sends the unsent changes. Retries until the server has
   * accepted or refused them. Only one sync of a session runs at a time, so that no request overtakes an earlier one.
   */
  async function syncWithServer(): Promise<void> {
    const session = currentSession
    const isCurrentSession = () => currentSession === session
    session.needsSync = true
    if (session.user === guest || session.isSyncing) return
    session.isSyncing = true
    while (session.needsSync && isCurrentSession()) {
      session.needsSync = false
      await requestUntilAnswered({ request: () => syncOnce(session), isStillNeeded: isCurrentSession })
    }
    session.isSyncing = false
  }

  /**
   * Syncs the settings and each list. An error of one doesn't stop the others. Changes that the server refuses are sent
   * again after the next change.
   */
  async function syncOnce(session: Session): Promise<void> {
    const config = (await quotesApi.getUseChartConfig()) ?? {}
    const steps = [
      () => syncSettings(config, session.user),
      ...favouriteLists.map((listName) => () => syncList(listName, config, session)),
    ]
    const connectionErrors: unknown[] = []
    for (const step of steps) {
      if (currentSession !== session) return
      try {
        await step()
      } catch (error) {
        if (isOutcomeUnknown(error)) connectionErrors.push(error)
        else console.warn('The server refuses a setting', error)
      }
    }
    if (connectionErrors.length > 0) throw connectionErrors[0]
  }

  async function syncList(listName: FavouriteList, config: ServerConfig, session: Session): Promise<void> {
    const serverCodes = config[serverFields[listName]]
    const changes = session.unsentChanges.filter((change) => change.list === listName)
    // A user without a list on the server starts with the visible one.
    const codes = serverCodes ? changes.reduce(applyChange, serverCodes) : favourites[listName].value
    // Don't replace an equal list, because the user may be dragging one of its entries.
    if (String(codes) !== String(favourites[listName].value)) favourites[listName].value = codes
    writeFavourites(listName, codes, session.user)
    const mustSend = serverCodes ? String(codes) !== String(serverCodes) : codes.length + changes.length > 0
    if (mustSend) await quotesApi.postUserChartConfig({ [serverFields[listName]]: codes })
    if (changes.length === 0) return
    const sentChanges = new Set(changes.map((change) => JSON.stringify(change)))
    updateUnsentChanges(session, (unsent) => unsent.filter((change) => !sentChanges.has(JSON.stringify(change))))
  }

  return {
    ...favourites,
    loadUserFavourites,
    changeFavourites,
    saveFavourites,
    saveSoon,
    syncWithServer,
  }
}
