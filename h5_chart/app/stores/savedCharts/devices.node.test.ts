/**
 * Tests the sync of saved charts with random changes: several devices of one user change the same charts on bad
 * connections. Some of them have an older release, or two pages of the app. In the end, all devices and the server
 * must have the same charts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { seededRandom } from '../../../../standin/market/random'
import type { PushedChart, SyncRecord } from '../../records'
import { createVersion, nextUpdateTime, nextVersion, readObjects, sharingKey, symbolKey } from './changeTimes'
import { findSymbolChart } from './chartSymbols'
import { mergeCharts } from './mergeCharts'
import { findMergeTarget, mergeProvisional, replaceChart } from './provisionalCharts'
import { useChartSyncer } from './syncCharts'
import { createSyncStates, type SyncStatesByName } from './syncStates'

// Vitest moves this call above the imports, so the sync code that is loaded below already gets the
// reduced engine. The factory joins the exports of three modules into one object. If the tested
// code comes to need another export of the engine, the module that has it must be added here.
vi.mock('../../../webchart/engine', async () => ({
  ...(await import('../../../webchart/panels/panelParam')),
  ...(await import('../../../webchart/objects/transientState')),
  ...(await import('../../../webchart/vocabulary/toolTypes')),
}))
// Only connections fail in these tests.
vi.mock('../../net/client', () => ({ hasNoResponse: () => true, isRefusal: () => false }))
// Node.js has its own `navigator`, to which nothing can be assigned.
vi.hoisted(() =>
  Object.defineProperties(globalThis, { addEventListener: { value() {} }, navigator: { value: { onLine: true } } }),
)

const minute = 60_000
const symbols = ['gold', 'euro']

/** Creates a random generator that repeats its results for the same seed. */
function createRandom(seed: number) {
  const next = seededRandom(seed)
  return {
    next,
    happens: (probability: number) => next() < probability,
    below: (end: number) => Math.floor(next() * end),
    // Returns `undefined` for an empty list, although the type says `Item`: the index is then 0,
    // where nothing is. `changeRandomly` relies on this when a chart has no drawing that could be
    // changed.
    pick: <Item>(list: readonly Item[]): Item => list[Math.floor(next() * list.length)],
  }
}
type Random = ReturnType<typeof createRandom>
type Content = Pick<SyncRecord, 'panelInfo' | 'drawList' | 'begunFor'>

/**
 * Stands in for the serialization of real requests. Without copies, a page, its storage and the
 * server would hold the same objects, so that a change on one side would reach the others without
 * any sync.
 */
const copy = <Value>(value: Value): Value => structuredClone(value)
/**
 * Runs on the fake timers, so the promise resolves only while a test advances the time.
 */
const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

/**
 * Simulates the server. It keeps the last record of each chart that arrives, and passes on broadcasts between devices.
 */
class Service {
  charts = new Map<string, SyncRecord>()
  /**
   * Maps names of charts to the names of drawings that must still exist at the end, because nobody has deleted them.
   */
  readonly expectedDrawings = new Map<string, Set<string>>()
  /**
   * Each device adds itself in its constructor and is never taken out. Pages that were ended by a
   * restart therefore stay in the list, but `push` passes them over, because their `connection` is
   * 0.
   */
  readonly devices: Device[] = []
  /**
   * Counts requests when they are sent, whether or not they succeed. `simulateChanges` compares
   * two readings to find out whether the devices have stopped sending.
   */
  requests = 0
  isSyncOn = true
  /** Fraction of requests that are lost on a bad connection. The same fraction of responses is lost. */
  lossRate = 0.1

  constructor(readonly random: Random) {}

  /** Simulates a request, which can be slow. The request or its response may be lost. */
  async call<Result>(from: Device, respond: () => Result): Promise<Result> {
    // A page that has ended sends no more requests.
    if (from.hasEnded) return new Promise(() => {})
    this.requests++
    const { random } = this
    // A function rather than a ready promise, so that a rejection comes into being only when it is
    // returned. A rejected promise that nobody uses would be reported as an unhandled error.
    const fail = () => Promise.reject(Object.assign(new Error('No line'), { code: 'Network Error' }))
    await wait(random.below(from.hasGoodConnection ? 100 : 3000))
    // Failing here means that the request got lost: `respond` hasn't run, so the server is
    // unchanged.
    if (from.isAsleep || (!from.hasGoodConnection && random.happens(this.lossRate))) return fail()
    // The server's answer is computed only now, after the first delay, so it reflects what other
    // devices have done while the request was on its way. If `respond` throws, the call is
    // rejected at once; some tests use this to let the server refuse something.
    const response = copy(respond())
    await wait(random.below(from.hasGoodConnection ? 100 : 3000))
    // Failing here means that the response got lost: the server has already made the change, but
    // the caller sees the same error as before. With a `lossRate` of 0.1, 10% of requests fail
    // before the change and another 9% (0.9 × 0.1) after it, so the sync code has to cope with
    // repeating an upload that had succeeded.
    if (from.isAsleep || (!from.hasGoodConnection && random.happens(this.lossRate))) return fail()
    // Other devices may have set the clock during the delays. The caller continues right after
    // this, and must see its own time.
    from.setClock()
    return response
  }

  /**
   * Deletes a chart. From then on, the test doesn't expect any of its drawings. This includes drawings that arrived
   * after the user's deletion, because they can't be distinguished from earlier ones.
   */
  remove(name: string): void {
    const record = this.charts.get(name)
    // Must run before the chart is deleted from the map, because the names come from its record.
    // `readObjects` also supplies names for drawings that were stored without one, and
    // `addDamagedCharts` put just those names into the expected set.
    for (const drawing of record ? readObjects(record) : []) this.expectedDrawings.get(name)?.delete(drawing.name)
    this.charts.delete(name)
  }

  push(from: Device, data: PushedChart): void {
    // A broadcast without a working connection vanishes without an error, so the sender can't
    // learn of it. Other devices then get the change only from the server's list.
    if (!from.connection || from.isPushBroken) return
    for (const device of this.devices) {
      const { connection } = device
      if (device === from || !connection) continue
      const arrives = wait(20 + this.random.below(50))
      arrives.then(() => {
        // The connection number was remembered when the message was sent. If the device has lost
        // its connection or opened a new one in the 20 to 69 ms since then, the message is
        // dropped, as it belonged to the old connection.
        if (device.connection !== connection || device.isPushBroken) return
        device.setClock()
        device.receive(copy(data))
      })
    }
  }
}

/**
 * Makes the random changes, while the subclasses decide how a release saves, receives and syncs
 * charts. All devices run in one process with one global `Date.now`, so code that acts on behalf
 * of a device has to call `setClock` first. Otherwise, changes would get the time of whichever
 * device acted last.
 */
abstract class Device {
  /** Whether the device sleeps, so that all its requests fail. */
  isAsleep = false
  /** Whether the push connection is broken, but nobody has noticed. */
  isPushBroken = false
  /**
   * Shortens each delay to less than 100 ms and switches off random losses. Requests still fail
   * while the device is asleep.
   */
  hasGoodConnection = false
  /**
   * Makes further requests hang forever instead of failing, so that the code of an ended page
   * can't go on to retry or to handle an error.
   */
  hasEnded = false
  /**
   * Number of the push connection, or 0 if there is none. A different number stands for a new
   * connection: `push` compares it to drop messages meant for the old one, and the syncer of a
   * `Page` gets it as `connectionNumber`. Tests that simulate a reconnect must therefore change it
   * before calling `reconnect`.
   */
  connection = 1
  charts: SyncRecord[] = []

  constructor(
    protected readonly service: Service,
    protected readonly clockError: number,
  ) {
    service.devices.push(this)
  }

  /** Sets the clock to that of this device. */
  setClock(): void {
    // Takes the time from `performance`, because `Date.now` is the function being replaced. The
    // error is added at each call, so the clock keeps running with the fake timers. For example,
    // an error of `5 * minute` gives a device that is 300,000 ms ahead.
    vi.spyOn(Date, 'now').mockImplementation(() => performance.timeOrigin + performance.now() + this.clockError)
  }

  abstract receive(data: PushedChart): void
  /**
   * Does nothing by default, so an older release ignores it when another device switches Sync.
   * `Page` overrides it.
   */
  receiveSyncSwitch(): void {}
  abstract reconnect(): void
  /** Saves new content of a chart, in which the items `names` have changed. */
  protected abstract save(name: string, content: Content, names: readonly string[]): void
  abstract remove(name: string): void

  /** Makes a random change: the user draws, moves or deletes something, or changes a setting. */
  changeRandomly(): void {
    const { random } = this.service
    this.setClock()
    // Three of four changes go to chart A, so that the devices often change the same chart at
    // nearly the same time.
    const name = random.pick(['A', 'A', 'A', 'B'])
    if (random.happens(0.01) && this.charts.some((record) => record.name === name)) {
      this.remove(name)
      // Drops the whole set. The next new drawing on a chart of this name starts another one, so
      // drawings made after the deletion are expected again.
      this.service.expectedDrawings.delete(name)
      return
    }
    const chart = this.charts.find((record) => record.name === name)
    const { panelInfo = { period: '', k_line_type: 0 }, drawList: savedList = [] } = chart ?? {}
    // Serves both as new content and as part of the names of new drawings and panels. The range is
    // large enough that two changes hardly ever get the same value.
    const value = `${random.below(1e9)}`
    if (random.happens(0.05)) {
      // The user looks at another symbol.
      const stock = { symbolId: random.pick(symbols) } as SyncRecord['panelInfo']['stock']
      this.save(name, { panelInfo: { ...panelInfo, stock }, drawList: savedList }, ['panelInfo.stock'])
      return
    }
    // The checks follow one another, so the probabilities multiply. For an existing chart, 1% of
    // changes delete it, about 5% switch the symbol and about 14% (0.99 × 0.95 × 0.15) concern a
    // setting. The remaining 80% or so concern drawings.
    if (random.happens(0.15)) {
      const field = random.pick(['period', 'k_line_type'] as const)
      const { [field]: _, ...others } = panelInfo
      // Older releases never report which settings were removed.
      const isRemoved = this instanceof Page && random.happens(0.3)
      // The setting is reported as changed even if it was removed. Its absence from `panelInfo`
      // alone wouldn't show that the user has removed it on purpose.
      this.save(name, { panelInfo: isRemoved ? others : { ...others, [field]: value }, drawList: savedList }, [
        `panelInfo.${field}`,
      ])
      return
    }
    // Only the current release gives names to drawings without names.
    const drawList = chart && this instanceof Page ? readObjects(chart) : savedList
    const expected = this.service.expectedDrawings.get(name) ?? new Set()
    this.service.expectedDrawings.set(name, expected)
    // If there are drawings with names, this leads to a new drawing in 40% of cases, to a deletion
    // in 18% (0.6 × 0.3) and to a change of an existing one in 42%. Without such drawings, `pick`
    // gives `undefined`, and a new one is made.
    const existing = random.happens(0.6) ? random.pick(drawList.filter((obj) => obj.name)) : undefined
    if (existing && random.happens(0.3)) {
      // Deleting a sub-panel deletes everything on it.
      const deletedObjects = drawList.filter(
        (obj) => obj === existing || (existing.draw_where && obj.belong === existing.draw_where),
      )
      // Drawings that were deleted along with their sub-panel are removed from the expectation
      // too. They are also reported by name to `save`, since each deletion is a change of its own.
      for (const obj of deletedObjects) expected.delete(obj.name)
      const names = deletedObjects.map((obj) => obj.name)
      this.save(name, { panelInfo, drawList: drawList.filter((obj) => !deletedObjects.includes(obj)) }, names)
      return
    }
    const panels = drawList.flatMap(({ draw_where }) => draw_where || [])
    const belong = random.happens(0.2) && panels.length > 0 ? random.pick(panels) : name
    // Only an indicator on the main panel opens a sub-panel, so sub-panels are never nested. This
    // is why the deletion above needs to look just one level down.
    const isIndicator = belong === name && random.happens(0.1)
    const symbolId = panelInfo.stock?.symbolId ?? symbols[0]
    const newObject = { name: `object ${value}`, belong, draw_where: isIndicator ? `panel ${value}` : '', symbolId }
    const drawing = { ...(existing ?? newObject), value } as SyncRecord['drawList'][0]
    // An older release forgets what it has uploaded, even if nobody has received it. So only drawings from pages of the
    // current release are expected to stay.
    if (!existing && this instanceof Page) expected.add(drawing.name)
    // A changed drawing moves to the end of the list, so devices can end up with different orders.
    // That is fine for the comparison, because `contentOf` looks drawings up by name.
    this.save(name, { panelInfo, drawList: [...drawList.filter((obj) => obj !== existing), drawing] }, [drawing.name])
  }
}

/** The storage of a phone, which all pages of the app on this phone share. */
class Storage {
  /**
   * The pages that are still running. One that is no longer in the set can't write to the storage,
   * and ignores notifications that were already on their way.
   */
  readonly pages = new Set<Page>()
  /** Delay until the other pages are notified after one has stored its charts. */
  notificationDelay = () => Promise.resolve()
  private states: SyncStatesByName = {}
  private charts: readonly SyncRecord[] = []

  /**
   * All pages on the phone use this one object, so they see each other's sync states immediately.
   * The charts themselves take another path: a page keeps its own list, and hears of changes
   * through `reloadCharts`.
   */
  readonly syncStates = createSyncStates(
    () => this.states,
    (list) => {
      this.states = list
    },
  )

  /**
   * Maps names of charts to their newest `updateTime` on this phone. Deleted charts stay in the map, because a
   * page may still show them.
   */
  readonly newestTimes = new Map<string, number>()

  /**
   * Leaves out charts that the sync states regard as deleted, even if a page has written them
   * again from its own list. The copy keeps pages from changing the stored records in place.
   */
  read = () => copy(this.charts.filter((record) => !this.syncStates.isDeleted(record.name, record)))
  write(charts: readonly SyncRecord[], from: Page): void {
    // Stops here if nothing has changed. Otherwise, pages that store their list in response to a
    // notification would notify each other without end.
    if (JSON.stringify(charts) === JSON.stringify(this.charts)) return
    this.charts = copy(charts)
    for (const { name, updateTime } of charts) {
      // The time never goes back. If a page writes a version from time 90 after one from time 100,
      // the map keeps 100, and the next change on this phone still gets a later time than both.
      this.newestTimes.set(name, Math.max(updateTime, this.newestTimes.get(name) ?? 0))
    }
    for (const page of this.pages) if (page !== from) this.notificationDelay().then(() => page.reloadCharts())
  }
}

/** Simulates a page of the current release. */
class Page extends Device {
  constructor(
    service: Service,
    clockError: number,
    private readonly storage = new Storage(),
  ) {
    // The page begins with what the storage holds, which after a restart is the state that the
    // previous page left behind. It is then registered, so that it is told of later changes.
    // Without a `storage` argument, it is the only page on its phone.
    super(service, clockError)
    this.charts = storage.read()
    storage.pages.add(this)
  }

  /** The current chart as it was last saved. */
  shownVersion?: SyncRecord

  /**
   * This is the real sync code under test; just its surroundings are simulated. The functions read
   * the fields of the page at each call, so tests can let a page fall asleep, change its
   * connection or replace its charts without creating a new syncer.
   */
  readonly syncer = useChartSyncer({
    service: {
      // The list is built inside the callback, so it shows the server's charts when the request
      // arrives, not when it was sent.
      getUserSyncChart: () =>
        this.service.call(this, () => ({
          enabled: this.service.isSyncOn,
          userSyncLineList: [...this.service.charts.values()],
        })),
      syncUserChart: ({ userSyncLineList }) =>
        this.service.call(this, () => {
          for (const record of userSyncLineList) this.service.charts.set(record.name, copy(record))
          return ''
        }),
      closeUserChart: (name) => this.service.call(this, () => this.service.remove(name)),
      switchChartSync: ({ enabled }) =>
        this.service.call(this, () => {
          this.service.isSyncOn = enabled === 1
        }),
    },
    // Returns a new object at each call, so `connectionNumber` is the number at that moment.
    socket: () => ({
      connectionNumber: this.connection,
      waitUntilOpen: () => Promise.resolve(),
      send: (frame) => {
        const { type, data } = JSON.parse((frame as { data: string }).data)
        // Chart messages go through `push` and can get lost like other broadcasts. Any other
        // message counts as a switch of Sync, and reaches all other devices after 50 ms whatever
        // the state of their connection.
        if (type === 'chartData') this.service.push(this, data)
        else
          for (const device of this.service.devices)
            if (device !== this) wait(50).then(() => device.receiveSyncSwitch())
      },
    }),
    userSyncStates: () => this.storage.syncStates,
    isSignedIn: () => true,
    charts: () => this.charts,
    setCharts: (list) => this.storeCharts(list),
    fullScreenChartFor: findSymbolChart,
  })

  start(): this {
    this.syncer.startSession()
    this.syncer.refreshCharts()
    return this
  }

  /** Ends the app at any moment, and starts a new page with the same storage. Pending requests may still arrive. */
  restart(): Page {
    const { service, storage, clockError, isAsleep } = this
    // The old page gets a new session and is then cut off in three ways: connection 0 keeps
    // broadcasts away, `hasEnded` makes its later requests hang, and its removal from the storage
    // stops it from saving. Requests that were already sent can still change the server, as in a
    // real app that is closed in the middle of an upload.
    this.syncer.startSession()
    Object.assign(this, { connection: 0, hasEnded: true })
    storage.pages.delete(this)
    const page = new Page(service, clockError, storage)
    // The new page inherits the sleep of the old one and gets connection 1 or 0 accordingly. Other
    // conditions, such as a good connection or a chart that was being shown, aren't taken over.
    Object.assign(page, { isAsleep, connection: Number(!isAsleep) })
    page.setClock()
    return page.start()
  }

  private storeCharts(list: SyncRecord[]): void {
    // A response can still arrive after the page has ended. Its result must not overwrite what a
    // newer page has stored meanwhile.
    if (!this.storage.pages.has(this)) return
    this.charts = list
    this.storage.write(list, this)
  }

  /** Call when another page on this phone has stored its charts. */
  reloadCharts(): void {
    if (!this.storage.pages.has(this)) return
    // Notifications arrive in the middle of another page's work, possibly with the clock of
    // another device.
    this.setClock()
    this.syncer.applyStoredCharts(this.storage.read())
  }

  receive = (data: PushedChart) => this.syncer.applyPushedCharts(data)
  override receiveSyncSwitch = () => this.syncer.applySync(true)
  reconnect = () => this.syncer.syncAfterReconnect()
  /**
   * A failed deletion is ignored here. Tests look at the resulting charts instead, and an
   * unhandled rejection would end the run.
   */
  remove = (name: string) => void this.syncer.deleteEverywhere(name).catch(() => {})

  save(name: string, content: Content, names: readonly string[]): void {
    const previous = this.charts.find((record) => record.name === name)
    // Also considers the newest time that any page of this phone has stored for this name. If
    // another page has just saved or deleted the chart, `previous` can be outdated or absent, and
    // its time alone could give the new version an earlier time than the existing one.
    const updateTime = nextUpdateTime(previous, { updateTime: this.storage.newestTimes.get(name) ?? 0 })
    const current = { name, ...content, sync: true, share: false, source: 'APP', updateTime }
    this.storeCharts(replaceChart(this.charts, previous, createVersion(previous, current, names)))
    this.syncer.uploadChanges()
  }

  /** Changes the current chart, even if it was removed from the list meanwhile. */
  private change(changes: Partial<SyncRecord>, names: readonly string[]): this {
    // `shownVersion` can differ from the version in the list, because syncs replace the records in
    // the list but not this field. The chart is therefore looked up by name at each change.
    const saved = this.charts.find(({ name }) => name === this.shownVersion?.name)
    const mergeTarget =
      saved || changes.share !== undefined ? undefined : findMergeTarget(this.shownVersion!, this.charts)
    // This branch applies if the shown chart isn't in the list, for instance because it was merged
    // into another one. The change then goes to that chart, so the user's next drawing doesn't
    // create a second chart. Shared charts are excluded, and a change of the sharing itself never
    // gets here.
    if (mergeTarget && !mergeTarget.share) {
      // From now on, the page shows the chart into which its own chart was merged.
      this.shownVersion = mergeProvisional(mergeTarget, { ...this.shownVersion!, ...changes }, names)
      this.storeCharts(replaceChart(this.charts, mergeTarget, this.shownVersion))
      this.syncer.uploadChanges()
      return this
    }
    // Taken from the saved version if there is one, because a sync may have changed `begunFor`
    // since this page opened the chart.
    const { begunFor } = saved ?? this.shownVersion!
    this.shownVersion = nextVersion(this.shownVersion!, { ...changes, begunFor }, names)
    // The saved version can contain changes of other devices that the page doesn't show yet.
    // Storing the shown version alone would undo them, so both are merged.
    const record = saved ? mergeCharts(this.shownVersion, saved) : this.shownVersion
    this.storeCharts(replaceChart(this.charts, saved, record))
    if (saved) this.syncer.uploadChanges()
    else this.syncer.refreshCharts()
    return this
  }

  share = (isOn: boolean) => this.change({ share: isOn }, [sharingKey])
  /** Opens a symbol: in full screen with the user's chart for it, if there is one, and otherwise with a new chart. */
  open(name: string, symbolId = symbols[0], isFullScreen = true): this {
    // Only a full-screen chart is begun for a symbol. Without this mark, no existing chart is
    // opened, and the new one isn't a candidate for merging into another chart.
    const begunFor = isFullScreen ? symbolId : undefined
    // The chart exists only in `shownVersion` until the first change stores it. Its `updateTime`
    // of 1 makes any version that is saved later newer. If a chart for the symbol is found below,
    // `name` isn't used at all, so it doesn't matter what a test passes then.
    const newChart = { name, panelInfo: { stock: { symbolId } }, begunFor, drawList: [], updateTime: 1, sync: true }
    this.shownVersion = findSymbolChart(begunFor, this.charts) ?? (newChart as object as SyncRecord)
    return this
  }

  /** Switches the current chart to another symbol. */
  switchSymbol = (symbolId: string) =>
    this.change({ panelInfo: { ...this.shownVersion?.panelInfo, stock: { symbolId } } as SyncRecord['panelInfo'] }, [
      symbolKey,
    ])
  draw(...added: readonly Partial<SyncRecord['drawList'][0]>[]): this {
    // Needs a shown chart, so `open` must come first. The values in `added` take precedence over
    // the default panel and symbol, because they are spread last.
    const { name: belong, drawList } = this.shownVersion!
    const objects = added.map((obj) => ({ belong, symbolId: symbols[0], ...obj }) as SyncRecord['drawList'][0])
    return this.change(
      { drawList: [...drawList, ...objects] },
      objects.map(({ name }) => name),
    )
  }
}

/**
 * Simulates an older release, which doesn't know change times. Its own unsaved changes stay, and everything else is
 * taken from incoming charts.
 */
class OlderRelease extends Device {
  /**
   * Maps names of charts to the items that were changed since the last successful upload: names of
   * drawings, or settings such as `panelInfo.period`. A chart has no entry if everything was
   * uploaded.
   */
  private readonly unsavedItems = new Map<string, Set<string>>()
  private isUploading = false

  receive(data: PushedChart): void {
    const local = this.charts.find(({ name }) => name === data.name)
    const others = this.charts.filter((record) => record !== local)
    // A message with `sync: false` reports a deletion. It is ignored if this device has unsaved
    // changes to the chart, whose next upload then restores it.
    if (!data.sync) this.charts = this.unsavedItems.has(data.name) ? this.charts : others
    else this.charts = [this.merge(local, data as SyncRecord), ...others]
  }

  private merge(local: SyncRecord | undefined, incoming: SyncRecord): SyncRecord {
    const names = this.unsavedItems.get(incoming.name)
    if (!local || !names) return incoming
    // The lists complement each other: unsaved drawings come from this device, and the others from
    // the server. A drawing that was deleted here but not yet uploaded is in neither, since its
    // name excludes it from the incoming ones and it is gone from the local ones. So it stays
    // deleted.
    const unsavedObjects = local.drawList.filter((obj) => names.has(obj.name))
    const incomingObjects = incoming.drawList.filter((obj) => !names.has(obj.name))
    const panelInfo: Record<string, unknown> = { ...incoming.panelInfo }
    for (const [field, value] of Object.entries(local.panelInfo)) {
      if (names.has(`panelInfo.${field}`)) panelInfo[field] = value
    }
    return {
      ...incoming,
      panelInfo,
      drawList: [...incomingObjects, ...unsavedObjects],
      updateTime: nextUpdateTime(local, incoming),
    }
  }

  protected save(name: string, content: Content, names: readonly string[]): void {
    const previous = this.charts.find((record) => record.name === name)
    const current = { name, ...content, sync: true, share: false, source: 'APP', updateTime: nextUpdateTime(previous) }
    this.charts = [current, ...this.charts.filter((record) => record !== previous)]
    // Creates a new set instead of adding to the existing one. `upload` compares the identity of
    // the set to notice changes that were made while a request was under way, so adding in place
    // would make it discard them as uploaded.
    this.unsavedItems.set(name, new Set([...(this.unsavedItems.get(name) ?? []), ...names]))
    this.upload()
  }

  reconnect = () => void this.upload()
  wake = () => void this.upload(true)
  remove = () => {}

  private async upload(mustLoadList = false): Promise<void> {
    // At most one upload runs at a time. Changes that are saved during it aren't lost, because the
    // loop checks `unsavedItems` again before it ends.
    if (this.isUploading) return
    this.isUploading = true
    // Repeats until the list was loaded, if that is required, and no changes are left. An error
    // leads to another attempt after two seconds, so while the device sleeps, this goes on until
    // it wakes up.
    for (let isListLoaded = !mustLoadList; !isListLoaded || this.unsavedItems.size > 0; ) {
      try {
        const list = await this.service.call(this, () => [...this.service.charts.values()])
        isListLoaded = true
        // Merges the server's charts before anything is uploaded. The server replaces whole
        // records, so uploading the local version directly would delete what other devices have
        // added.
        for (const record of list) this.receive(record)
        const listedNames = new Set(list.map(({ name }) => name))
        // A chart that isn't on the server any more was deleted elsewhere. It is kept if there are
        // unsaved changes to it.
        this.charts = this.charts.filter(({ name }) => listedNames.has(name) || this.unsavedItems.has(name))
        for (const record of this.charts.filter(({ name }) => this.unsavedItems.has(name))) {
          const names = this.unsavedItems.get(record.name)
          // The broadcast goes out before the upload and doesn't wait for it. Other devices can
          // therefore know a version that never reaches the server, if the upload fails.
          this.service.push(this, record)
          await this.service.call(this, () => void this.service.charts.set(record.name, copy(record)))
          // Counts the changes as uploaded only if neither the record nor its set was replaced
          // during the request. If the user has drawn something meanwhile or a broadcast was
          // merged, the entry stays, and the loop uploads the newer record.
          if (this.charts.includes(record) && this.unsavedItems.get(record.name) === names)
            this.unsavedItems.delete(record.name)
        }
      } catch {
        await wait(2000)
      }
    }
    this.isUploading = false
  }
}

beforeEach(() => {
  // Starts each test at the same time, so that a seed gives the same result in each run.
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 18, 14) })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/** Waits for five minutes, so that all requests are done. */
const pause = () => vi.advanceTimersByTimeAsync(5 * minute)

/** Returns the content of charts in a form that can be compared. */
const contentOf = (charts: Iterable<SyncRecord>) =>
  Object.fromEntries(
    [...charts]
      .sort((a, b) => (a.name < b.name ? -1 : 1))
      .map((record) => {
        // Ignores the change times, which are bookkeeping of the current release. `updateTime`,
        // `share` and `begunFor` aren't compared either, so tests that care about them check them
        // separately.
        const { changeTimes: _, ...panelInfo } = record.panelInfo
        const drawings = readObjects(record).map((obj) => [obj.name, obj.value])
        return [record.name, { panelInfo, drawings: Object.fromEntries(drawings.sort()) }]
      }),
  )

/** Wakes the devices one after the other, with good connections. */
async function wakeAll(devices: readonly Device[]): Promise<void> {
  for (const device of devices) device.hasGoodConnection = true
  // Five minutes between two devices let the first finish its sync before the next one begins. A
  // later device thus meets a server that already has the changes of the earlier ones, and passes
  // its own on by broadcast.
  for (const [i, device] of devices.entries()) {
    await vi.advanceTimersByTimeAsync(5 * minute)
    // The random tests assign at most 301 as a connection number (`step + 2` with 300 steps), so
    // 1000 and up is a new connection for devices that were awake, too.
    Object.assign(device, { isAsleep: false, isPushBroken: false, connection: 1000 + i })
    device.setClock()
    device.reconnect()
    // If an older release has nothing to upload, `reconnect` ends without loading the list, so
    // `wake` must ask for it. Otherwise, `reconnect` has already started an upload that loads the
    // list itself, and `wake` returns at once.
    if (device instanceof OlderRelease) device.wake()
  }
  await vi.advanceTimersByTimeAsync(5 * minute)
}

/** The values of the drawings without names that each damaged chart has at the beginning. */
const namelessValues = ['first', 'second', 'second']

/**
 * Adds two damaged charts to the server. Both have the same three drawings without names, two of which are equal. The
 * drawing before them is likely to be moved or deleted.
 */
function addDamagedCharts({ charts, expectedDrawings }: Service): void {
  // `changeRandomly` uses the same two names, so the random changes hit the damaged charts.
  for (const name of ['A', 'B']) {
    const drawing = { draw_where: '', symbolId: symbols[0] }
    const drawList = [{ ...drawing, name: `line ${name}` }, ...namelessValues.map((value) => ({ ...drawing, value }))]
    const record = { name, panelInfo: {}, drawList, sync: true, updateTime: Date.now() } as object as SyncRecord
    charts.set(name, record)
    // Skips the first drawing, which has a name. For the others, the test expects the names that
    // `readObjects` gives them, so these names must come out the same on each device and each time
    // the chart is read. If not, devices would turn one drawing into several.
    const [, ...nameless] = readObjects(record)
    expectedDrawings.set(name, new Set(nameless.map((obj) => obj.name)))
  }
}

/** Makes random changes on three devices, then lets all of them sync. */
async function simulateChanges(seed: number, withOlderRelease: boolean) {
  const random = createRandom(seed)
  // The sync code gets a random generator of its own. If it shared the one of the test, one more
  // call of `Math.random` in that code would change all later steps, and a seed would no longer
  // stand for the same scenario.
  vi.spyOn(Math, 'random').mockImplementation(createRandom(seed + 1).next)
  const service = new Service(random)
  addDamagedCharts(service)
  const twoHoursBehind = -2 * 60 * minute
  const storage = new Storage()
  // The second and third page share a phone and thus its storage and clock, which is two hours
  // behind. With the last device five minutes ahead, the newest change can carry a much older time
  // than the one it replaces.
  const pages = [
    new Page(service, 0),
    new Page(service, twoHoursBehind, storage),
    new Page(service, twoHoursBehind, storage),
  ]
  const lastDevice = withOlderRelease ? new OlderRelease(service, 5 * minute) : new Page(service, 5 * minute)
  const devices: Device[] = [...pages, lastDevice]
  for (const page of devices) if (page instanceof Page) page.start()
  for (let step = 0; step < 300; step++) {
    const index = random.below(devices.length)
    const page = devices[index]
    const device = page instanceof Page && random.happens(0.05) ? page.restart() : page
    // A restart returns another object, which has to take the old one's place in the list. Later
    // steps would otherwise act on a page that has ended.
    devices[index] = device
    // A sleeping device isn't changed here. Unsaved changes come about when a device falls asleep,
    // restarts or loses a request soon after a change.
    if (!device.isAsleep && random.happens(0.8)) device.changeRandomly()
    if (random.happens(0.05)) device.isPushBroken = device.connection > 0
    if (random.happens(0.1)) {
      device.isAsleep = !device.isAsleep
      device.connection = device.isAsleep ? 0 : step + 2
      device.isPushBroken = false
      device.setClock()
      if (!device.isAsleep) device.reconnect()
    }
    // Mostly less than four seconds, while a request takes up to six seconds there and back. So
    // many steps fall into a running sync. The occasional long gap lets the devices come to rest,
    // or lets the time limits of the sync code pass.
    await vi.advanceTimersByTimeAsync(random.below(random.happens(0.1) ? 10 * minute : 4000))
  }
  await wakeAll(devices)
  // Nobody changes anything from here on. If devices still send requests in the following hour,
  // they are probably answering each other's versions in a loop.
  const { requests } = service
  await vi.advanceTimersByTimeAsync(60 * minute)
  return { service, devices, isQuiet: service.requests === requests }
}

/**
 * Lets several devices create charts for the same symbol before they know of each other. With `hasSwitchedCharts`,
 * there are also charts that were created for another symbol, but showed this symbol when they were saved.
 */
async function simulateNewCharts(seed: number, hasSwitchedCharts: boolean) {
  const random = createRandom(seed)
  vi.spyOn(Math, 'random').mockImplementation(createRandom(seed + 1).next)
  const service = new Service(random)
  const storage = new Storage()
  // Two pages share a phone, a third device is five minutes ahead, and a fourth one is two minutes
  // behind. No chart exists at first, so several of them can begin one for gold independently.
  const pages = [new Page(service, 0, storage), new Page(service, 0, storage), new Page(service, 5 * minute)]
  pages.push(new Page(service, -2 * minute))
  const expectedLines = new Set<string>()
  for (const page of pages) page.start()
  for (let step = 0; step < 30; step++) {
    const index = random.below(pages.length)
    if (random.happens(0.1)) pages[index] = pages[index].restart()
    const page = pages[index]
    page.setClock()
    if (hasSwitchedCharts && random.happens(0.1)) {
      const panelInfo = { stock: { symbolId: symbols[0] } } as SyncRecord['panelInfo']
      const indicator = { name: `indicator ${step}` } as SyncRecord['drawList'][0]
      // The chart shows gold but was begun for the euro, so the two facts lead to different merge
      // targets. Its only object has no symbol, which lets the test leave it out when it counts
      // the lines.
      page.save(`panel ${random.below(1e9)}`, { panelInfo, drawList: [indicator], begunFor: symbols[1] }, [
        indicator.name,
      ])
    }
    // Like the app, continues the chart that this page already has for the symbol, and invents a
    // name only if there is none. Two devices that haven't synced yet thus create charts with
    // different names.
    const existing = findSymbolChart(symbols[0], page.charts)
    const name = existing?.name ?? `panel ${random.below(1e9)}`
    const stock = { symbolId: symbols[0] } as SyncRecord['panelInfo']['stock']
    const line = { name: `line ${step}`, belong: name, symbolId: symbols[0] } as SyncRecord['drawList'][0]
    const { panelInfo, begunFor } = existing ?? { panelInfo: { stock }, begunFor: symbols[0] }
    const drawList = existing?.drawList ?? []
    const deletedLine = drawList.length > 0 && random.happens(0.2) ? random.pick(drawList) : undefined
    const changedObject = deletedLine ?? line
    if (random.happens(0.6)) {
      const remaining = deletedLine ? drawList.filter((obj) => obj !== deletedLine) : [...drawList, line]
      // Unlike in `simulateChanges`, this also happens on sleeping pages, so charts are created
      // and changed offline. For a deletion, the name of the deleted line is reported, although
      // the list no longer contains it.
      page.save(name, { panelInfo, drawList: remaining, begunFor }, [changedObject.name])
      if (deletedLine) expectedLines.delete(deletedLine.name)
      else expectedLines.add(line.name)
    }
    if (random.happens(0.2)) {
      page.isAsleep = !page.isAsleep
      page.connection = page.isAsleep ? 0 : step + 2
      if (!page.isAsleep) page.reconnect()
    }
    await vi.advanceTimersByTimeAsync(random.below(random.happens(0.1) ? minute : 2000))
  }
  await wakeAll(pages)
  return { service, pages, expectedLines }
}

/**
 * Simulates two phones that each have a chart for the same symbol when Sync is switched on. `prepare` changes each
 * phone before that. `change` changes the first phone soon afterwards, and returns the names of the objects that each
 * chart must have in the end.
 */
async function syncTwoPhones(
  seed: number,
  prepare: (phone: Page, i: number) => void,
  change: (phone: Page) => string[],
): Promise<[SyncRecord[], string[]]> {
  const random = createRandom(seed)
  vi.spyOn(Math, 'random').mockImplementation(createRandom(seed + 1).next)
  const service = new Service(random)
  // In this test, no requests are lost. The page doesn't retry a failed request to delete or share a chart, because
  // the user sees the failure.
  Object.assign(service, { isSyncOn: false, lossRate: 0 })
  // The first factor is 0 or 1, so the clocks agree for about half of the seeds. For the others,
  // the second phone is up to two minutes ahead.
  const clockError = random.below(2) * random.below(2 * minute)
  const pages = [new Page(service, 0), new Page(service, clockError)]
  for (const page of pages) Object.assign(page.start(), { hasGoodConnection: random.happens(0.3) })
  await vi.advanceTimersByTimeAsync(minute)
  const isInOrder = random.happens(0.5)
  for (const [i, page] of pages.entries()) {
    page.setClock()
    // Swaps the two names for about half of the seeds. The result must not depend on whether the
    // first phone's chart has the name that sorts first.
    page.open(`panel ${isInOrder ? i : 1 - i}`)
    page.draw({ name: `line${i}` })
    prepare(page, i)
    // If both phones loaded the server's list at the same moment, two charts would be left.
    await vi.advanceTimersByTimeAsync(10_000 + random.below(minute))
  }
  const [phone] = pages
  // Either phone may switch Sync on, so the first one sometimes starts the merge itself and
  // sometimes learns of it from the other.
  pages[random.below(2)].syncer.switchSync()
  // The delay of up to eight seconds lets the change fall before, into or after the merge of the
  // two charts.
  await vi.advanceTimersByTimeAsync(random.below(8000))
  phone.setClock()
  // `change` may also schedule further steps with `wait`. These run during the five minutes that
  // follow.
  const expected = change(phone)
  await vi.advanceTimersByTimeAsync(5 * minute)
  await wakeAll(pages)
  const charts = [...service.charts.values()]
  for (const page of pages) expect(contentOf(page.charts), `seed ${seed}`).toEqual(contentOf(charts))
  return [charts, expected]
}

// Always tests the same seeds by default, so that no run fails by chance. `SEED` and `COUNT` select others.
const firstSeed = Number(process.env.SEED) || 1
/**
 * With `SEED=17` alone, just this seed runs, which is handy for repeating a failure. With
 * `SEED=17` and `COUNT=5`, seeds 17 to 21 run.
 */
const count = Number(process.env.COUNT) || (process.env.SEED ? 1 : 40)
test('three devices have the same charts in the end, whatever they do', {
  timeout: 60_000 + count * 1000,
}, async () => {
  for (let seed = firstSeed; seed < firstSeed + count; seed++) {
    // Even seeds include an older release, and odd ones have pages of the current release only.
    // Some of the checks below apply just to the latter.
    const { service, devices, isQuiet } = await simulateChanges(seed, seed % 2 === 0)
    const serverContent = contentOf(service.charts.values())
    for (const device of devices) expect(contentOf(device.charts), `seed ${seed}`).toEqual(serverContent)
    const drawnSymbolIds = new Set(
      [...service.charts.values()].flatMap(({ drawList }) => drawList.map((obj) => obj.symbolId)),
    )
    for (const { charts } of devices) {
      // For each symbol on which something was drawn, each device must open a chart that really
      // contains a drawing for it. Equal charts alone wouldn't prove that the user finds the
      // drawings again.
      for (const symbolId of drawnSymbolIds) {
        expect(findSymbolChart(symbolId, charts)?.drawList, `seed ${seed}`).toContainEqual(
          expect.objectContaining({ symbolId }),
        )
      }
    }
    expect(isQuiet, `seed ${seed}`).toBe(true)
    // Older releases have other rules for sub-panels.
    for (const { name, drawList } of seed % 2 ? service.charts.values() : []) {
      // Collects the main panel and all sub-panels. A drawing whose `belong` isn't among them
      // would be invisible, for example if one device deletes an indicator while another one draws
      // on its sub-panel.
      const panels = new Set([name, ...drawList.map(({ draw_where }) => draw_where)])
      expect(
        drawList.filter(({ belong = '' }) => !panels.has(belong)),
        `seed ${seed}`,
      ).toEqual([])
    }
    for (const { drawings } of Object.values(serverContent)) {
      // Each chart began with three of these values. Fewer are fine, since drawings are changed
      // and deleted, but a fourth would mean that a drawing without a name was duplicated in a
      // merge.
      const unchangedValues = Object.values(drawings).filter((value) => namelessValues.includes(String(value)))
      expect(unchangedValues.length, `seed ${seed}: drawings without names`).toBeLessThanOrEqual(namelessValues.length)
    }
    for (const [name, expected] of service.expectedDrawings) {
      // Further drawings are allowed, for example those of an older release. If the chart itself
      // is gone, no drawing may be expected on it.
      expect(Object.keys(serverContent[name]?.drawings ?? {}), `seed ${seed}`).toEqual(
        expect.arrayContaining([...expected]),
      )
    }
  }
})

test('when three devices create charts for the same symbol, each drawing exists once in the end', {
  timeout: 60_000,
}, async () => {
  for (let seed = firstSeed; seed < firstSeed + count; seed++) {
    const hasSwitchedCharts = seed % 2 === 0
    const { service, pages, expectedLines } = await simulateNewCharts(seed, hasSwitchedCharts)
    const content = contentOf(service.charts.values())
    for (const page of pages) expect(contentOf(page.charts), `seed ${seed}`).toEqual(content)
    const charts = [...service.charts.values()]
    const lines = charts.flatMap(({ drawList }) => drawList.flatMap(({ name, symbolId }) => (symbolId ? name : [])))
    // Compares sorted lists rather than sets, so a line that exists twice fails the test just like
    // a lost one. The lines may be spread over several charts.
    expect(lines.sort(), `seed ${seed}`).toEqual([...expectedLines].sort())
  }
})

test('if a user has only one phone, each drawing stays on its chart, even if Sync, sharing or the connection is switched on and off', {
  timeout: 60_000,
}, async () => {
  for (let seed = firstSeed; seed < firstSeed + count; seed++) {
    const random = createRandom(seed)
    vi.spyOn(Math, 'random').mockImplementation(createRandom(seed + 1).next)
    const service = new Service(random)
    let phone = new Page(service, 0).start()
    const linesByChart: Record<string, string[]> = {}
    const draw = (name: string) => {
      // The name is read before the drawing is made. With a single phone there is nothing to merge
      // with, so the line must still be on this chart in the end, whatever happens to Sync or the
      // connection.
      const { name: chart = '', panelInfo } = phone.shownVersion ?? {}
      phone.draw({ name, symbolId: panelInfo?.stock?.symbolId })
      linesByChart[chart] = [...(linesByChart[chart] ?? []), name]
    }
    for (let step = 0; step < 60; step++) {
      // Undefined values stand for a chart that was opened but isn't in the list yet. Such a chart
      // can be drawn on, but isn't switched or shared in this test.
      const { name: savedName = '', share } = phone.charts.find(({ name }) => name === phone.shownVersion?.name) ?? {}
      phone.setClock()
      // Drawing and switching the symbol are listed twice, which gives each of them 2 chances in
      // 10. A choice whose condition isn't met does nothing in that step.
      const change = random.pick([
        () => phone.open(`chart ${step}`, random.pick(symbols)),
        () => phone.open(`chart ${step}`, random.pick(symbols), false),
        () => phone.shownVersion && draw(`line ${step}`),
        () => phone.shownVersion && draw(`line ${step}`),
        () => savedName && phone.switchSymbol(random.pick(symbols)),
        () => savedName && phone.switchSymbol(random.pick(symbols)),
        () => savedName && phone.share(!share),
        () => phone.syncer.switchSync(),
        () => {
          // The arguments are evaluated before anything is assigned, so both expressions see the
          // old `isAsleep`. A sleeping phone thus gets a new connection, and one that was awake
          // gets 0. The next line already sees the new value.
          Object.assign(phone, { isAsleep: !phone.isAsleep, connection: phone.isAsleep ? step + 2 : 0 })
          if (!phone.isAsleep) phone.reconnect()
        },
        () => {
          phone = phone.restart()
        },
      ])
      change()
      await vi.advanceTimersByTimeAsync(random.below(random.happens(0.1) ? 10 * minute : 4000))
    }
    await wakeAll([phone])
    // The random steps may have left Sync off, in which case the server needn't have all charts.
    // It is switched on so that both lists can be compared with the same expectation.
    if (!service.isSyncOn) phone.syncer.switchSync()
    await pause()
    for (const charts of [phone.charts, service.charts.values()]) {
      const lines = [...charts].map(({ name, drawList }) => [name, drawList.map((line) => line.name)])
      expect(Object.fromEntries(lines), `seed ${seed}`).toEqual(linesByChart)
    }
  }
})

/**
 * Test cases for `syncTwoPhones`: how each phone changes before Sync is switched on, and how the first phone changes
 * soon afterwards. The second function returns the names of the objects that each chart must have in the end.
 */
const phoneCases: Readonly<
  Record<string, [prepare: (phone: Page, i: number) => void, change: (phone: Page) => string[]]>
> = {
  'draws at that moment': [
    () => {},
    (phone) => {
      phone.draw({ name: 'new' })
      return ['line0 line1 new']
    },
  ],
  'has switched to another symbol and drawn there': [
    (phone, i) => i === 0 && phone.switchSymbol(symbols[1]).draw({ name: 'other', symbolId: symbols[1] }),
    (phone) => {
      // Returns to gold before drawing. All objects must end up on one chart, including the euro
      // drawing, because the chart was begun for gold on both phones.
      phone.switchSymbol(symbols[0]).draw({ name: 'new' })
      return ['line0 line1 new other']
    },
  ],
  'has viewed the symbol on the chart of another symbol': [
    (phone, i) => i === 0 && phone.open('other', symbols[1]).draw({ name: 'other', symbolId: symbols[1] }),
    (phone) => {
      // Gold is only viewed for a moment on the euro chart. That must not make it a merge target
      // for the two gold charts, so two charts are expected.
      phone.switchSymbol(symbols[0]).switchSymbol(symbols[1])
      return ['line0 line1', 'other']
    },
  ],
  'has the same indicators as the second phone, and drawings on them': [
    (phone, i) => {
      const indicator = (name: string, type: number, panel = `below ${name}${i}`) => ({
        name: `${name}${i}`,
        type,
        symbolId: '',
        draw_where: panel,
        y_control: panel,
      })
      phone.draw(indicator('ma', 200, phone.shownVersion?.name), indicator('macd', 201), indicator('rsi', 202))
      // The same indicator on another panel isn't a duplicate.
      if (i === 0) phone.draw({ ...indicator('macd', 201, phone.shownVersion?.name), name: 'above' })
      // Both phones draw on the sub-panel of their own RSI indicator. When the two indicators
      // become one, the drawings have to move to the remaining sub-panel. The test checks this
      // through `belong`.
      phone.draw({ name: `on${i}`, belong: `below rsi${i}` })
    },
    (phone) => {
      // Uses the panel as the page still shows it. If the merge has already replaced this panel in
      // the list, the drawing must be moved like the earlier ones.
      phone.draw({
        name: 'late',
        belong: phone.shownVersion?.drawList.find(({ name }) => name.startsWith('rsi'))?.draw_where,
      })
      return ['above late line0 line1 ma macd on0 on1 rsi']
    },
  ],
  'has shared its chart, and ends and restarts the sharing, at first without a connection': [
    (phone, i) => i === 0 && phone.share(true),
    (phone) => {
      // The first step ends and restarts the sharing while the phone is asleep, so both requests
      // fail. The next two repeat this with a connection. The chart must remain separate from the
      // one of the other phone throughout.
      const changes = [
        () => Object.assign(phone, { isAsleep: true }).share(false).share(true),
        () => Object.assign(phone, { isAsleep: false }).share(false),
        () => phone.share(true),
      ]
      for (const [i, changeNow] of changes.entries()) {
        wait((i + 1) * minute).then(() => {
          // The callbacks run between the actions of the other phone, so the clock has to be set
          // again for each of them.
          phone.setClock()
          changeNow()
        })
      }
      return ['line0', 'line1']
    },
  ],
}

test.each(Object.entries(phoneCases))(
  'when Sync is switched on for two phones, each drawing exists once, even if the first phone %s',
  async (_, [prepare, change]) => {
    for (let seed = firstSeed; seed < firstSeed + count; seed++) {
      const [charts, expected] = await syncTwoPhones(seed, prepare, change)
      const names = charts.map(({ drawList }) =>
        drawList.map(({ name }) => name.replace(/^(ma|macd|rsi).$/, '$1')).sort(),
      )
      expect(names.map((namesOnChart) => namesOnChart.join(' ')).sort(), `seed ${seed}`).toEqual(expected)
      for (const { name, drawList } of charts) {
        const panels = [name, ...drawList.map(({ draw_where }) => draw_where)]
        for (const { belong } of drawList) expect(panels, `seed ${seed}`).toContain(belong)
      }
    }
  },
)

test.each([
  ['if a new phone finds two charts for the symbol on the server', 'ab', 'c', ['acx', 'b']],
  ['if a guest with two charts has just signed in', 'a', 'bc', ['abcx']],
])(
  'a drawing is saved on the same chart as the previous drawing, even %s',
  async (_, tabletLines, phoneLines, expected) => {
    for (let seed = firstSeed; seed < firstSeed + count; seed++) {
      const random = createRandom(seed)
      vi.spyOn(Math, 'random').mockImplementation(createRandom(seed + 1).next)
      const service = new Service(random)
      // Opens only the first chart in full screen. For the others, full screen would open the first chart again
      // instead of creating a new one.
      const drawEach = async (page: Page, lines: string) => {
        for (const [i, name] of [...lines].entries()) {
          page.setClock()
          page.open(`chart ${name}`, symbols[0], i === 0).draw({ name })
          await pause()
        }
      }
      const tablet = new Page(service, 0).start()
      await drawEach(tablet, tabletLines)
      // Asleep from the beginning, so the phone draws without knowing the charts of the tablet.
      const phone = Object.assign(new Page(service, random.below(2 * minute)), { isAsleep: true, connection: 0 })
      await drawEach(phone, phoneLines)
      // Marks all of the phone's charts as begun for gold, including those that `drawEach` opened
      // without full screen. They can then be merged into the user's own chart.
      phone.charts = phone.charts.map((record) => ({ ...record, begunFor: symbols[0] }))
      Object.assign(phone, { isAsleep: false, connection: 2 })
      phone.reconnect()
      await vi.advanceTimersByTimeAsync(random.below(8000))
      phone.setClock()
      // Drawn without opening a chart again, at a moment when the shown chart may already have
      // been merged away. The line has to follow the previous one to its new chart: in the first
      // case, `c` was moved to the chart of `a`, so `x` is expected there too.
      phone.draw({ name: 'x' })
      await wakeAll([tablet, phone])
      const charts = [...service.charts.values()]
      for (const page of [tablet, phone]) expect(contentOf(page.charts), `seed ${seed}`).toEqual(contentOf(charts))
      const lines = charts.map(({ drawList }) => drawList.map(({ name }) => name).sort())
      expect(lines.map((names) => names.join('')).sort(), `seed ${seed}`).toEqual(expected)
    }
  },
)

test('drawings that were made offline on two pages of the app are moved to the user’s existing chart when the pages are online again', async () => {
  for (let seed = firstSeed; seed < firstSeed + count; seed++) {
    vi.spyOn(Math, 'random').mockImplementation(createRandom(seed + 1).next)
    const service = new Service(createRandom(seed))
    const tablet = new Page(service, 0)
    tablet.start().open('own').draw({ name: 'a' })
    await pause()
    // A page sees at once which charts the other page has received from the server, but gets the
    // charts themselves later.
    const storage = Object.assign(new Storage(), { notificationDelay: () => wait(20) })
    const pages = [new Page(service, 0, storage), new Page(service, 0, storage)]
    for (const page of pages) Object.assign(page, { isAsleep: true, connection: 0 })
    for (const [i, page] of pages.entries()) {
      page.open('begun').draw({ name: `b${i}` })
      await pause()
    }
    // Both pages wake at the same moment and sync the same stored chart. One of them may merge it
    // into the tablet's chart while the other still has the old list.
    for (const page of pages)
      Object.assign(page, { isAsleep: false, connection: 2, hasGoodConnection: true }).reconnect()
    await pause()
    const lines = [...service.charts.values()].map(({ drawList }) => drawList.map(({ name }) => name).sort())
    expect(lines, `seed ${seed}`).toEqual([['a', 'b0', 'b1']])
  }
})

test('a device that wakes up doesn’t restore a chart that was deleted meanwhile, and keeps all drawings of the user’s new chart', async () => {
  for (let seed = firstSeed; seed < firstSeed + count; seed++) {
    const random = createRandom(seed)
    vi.spyOn(Math, 'random').mockImplementation(createRandom(seed + 1).next)
    const service = new Service(random)
    // The tablet's clock agrees for about half of the seeds and is up to two minutes ahead for the
    // others. Its drawing can then seem newer than the later deletion.
    const [phone, tablet] = [new Page(service, 0), new Page(service, random.below(2) * random.below(2 * minute))]
    const namesOnServer = () =>
      [...service.charts.values()].map(({ drawList }) => drawList.map(({ name }) => name).sort())
    phone.start().open('old').draw({ name: 'a' })
    await pause()
    tablet.start()
    await pause()
    // The tablet already has the chart `old`, so this opens it. The drawing reaches the server
    // before the tablet falls asleep, which is why it is no reason to restore the chart later.
    tablet.open('').draw({ name: 'b' })
    await pause()
    Object.assign(tablet, { isAsleep: true, connection: 0 })
    await pause()
    phone.setClock()
    Object.assign(phone, { hasGoodConnection: true })
    phone.remove('old')
    await vi.advanceTimersByTimeAsync(10_000)
    phone.open('new').draw({ name: 'c' })
    await vi.advanceTimersByTimeAsync(random.below(minute))
    phone.draw({ name: 'd' })
    // The tablet wakes less than two seconds after the last drawing, so it may load the list
    // before or after this drawing has been uploaded.
    await vi.advanceTimersByTimeAsync(random.below(2000))
    Object.assign(tablet, { isAsleep: false, connection: 2 })
    tablet.setClock()
    tablet.reconnect()
    await pause()
    expect(namesOnServer(), `seed ${seed}`).toEqual([['c', 'd']])
    for (const page of [phone, tablet])
      expect(contentOf(page.charts), `seed ${seed}`).toEqual(contentOf(service.charts.values()))
  }
})

/** Starts two devices with good connections. */
function startTwoDevices() {
  const service = new Service(createRandom(1))
  const [phone, tablet] = [new Page(service, 0), new Page(service, 0)]
  for (const page of [phone, tablet]) Object.assign(page.start(), { hasGoodConnection: true })
  return { service, phone, tablet }
}

test.each([
  ['stays deleted if an offline device has only changed its period', 'period', 0],
  ['is restored if an offline device has adjusted its prices', 'adjustment', 1],
  ['is restored if an offline device has drawn on it', 'line', 1],
] as const)('a deleted chart %s', async (_what, change, expectedCount) => {
  const { service, phone, tablet } = startTwoDevices()
  const line = (name: string) => ({ name, belong: 'A' }) as SyncRecord['drawList'][0]
  phone.save('A', { panelInfo: { period: 'H1' }, drawList: [line('a')] }, ['a'])
  await pause()
  Object.assign(tablet, { isAsleep: true, connection: 0 })
  // Each case changes one item of the same chart offline, so the only difference is the name that
  // is reported. A mere change of the period doesn't outweigh a deletion, but work such as an
  // adjustment or a drawing does.
  if (change === 'period')
    tablet.save('A', { panelInfo: { period: 'M5' }, drawList: [line('a')] }, ['panelInfo.period'])
  else if (change === 'adjustment')
    tablet.save('A', { panelInfo: { period: 'H1', adjustment: 1 }, drawList: [line('a')] }, ['panelInfo.adjustment'])
  else tablet.save('A', { panelInfo: { period: 'H1' }, drawList: [line('a'), line('b')] }, ['b'])
  await pause()
  phone.remove('A')
  // Saves another chart, because the service would seem to have lost its data if the server's list were empty.
  phone.save('B', { panelInfo: {}, drawList: [line('c')] }, ['c'])
  await pause()
  Object.assign(tablet, { isAsleep: false, connection: 2 })
  tablet.reconnect()
  await pause()
  for (const { charts } of [phone, tablet])
    expect(charts.filter(({ name }) => name === 'A')).toHaveLength(expectedCount)
  expect(service.charts.has('A')).toBe(expectedCount > 0)
})

test('a user’s only chart stays deleted, even if a device that was asleep mistakes the server’s empty list for a data loss', async () => {
  const { service, phone, tablet } = startTwoDevices()
  phone.save('A', { panelInfo: {}, drawList: [{ name: 'a' } as SyncRecord['drawList'][0]] }, ['a'])
  await pause()
  Object.assign(tablet, { isAsleep: true, connection: 0 })
  phone.remove('A')
  await pause()
  Object.assign(tablet, { isAsleep: false, connection: 2 })
  tablet.reconnect()
  await pause()
  expect([phone.charts, tablet.charts, [...service.charts]]).toEqual([[], [], []])
})

test('after the service has lost its data, all charts are uploaded again as private charts', async () => {
  const { service, phone, tablet } = startTwoDevices()
  phone.open('A').draw({ name: 'a' }).share(true)
  phone.open('B', symbols[1]).draw({ name: 'b' })
  await pause()
  const expected = contentOf(service.charts.values())
  service.charts.clear()
  // The devices reconnect one after the other. The charts have to be complete again after the
  // first, and the second must not change them.
  for (const page of [phone, tablet]) {
    page.connection++
    page.reconnect()
    await pause()
    for (const charts of [phone.charts, tablet.charts, service.charts.values()])
      expect(contentOf(charts)).toEqual(expected)
  }
  expect([...service.charts.values()].filter(({ share }) => share)).toEqual([])
})

test.each([
  ['missing', []],
  ['null', [null as never]],
])(
  'a drawing that is %s in the server’s copy of a chart is uploaded again, even if both copies are the same version',
  async (_, damaged) => {
    const { service, phone, tablet } = startTwoDevices()
    phone.open('A').draw({ name: 'a' }, { name: 'b' })
    await pause()
    const storedChart = service.charts.get('A')!
    // Keeps the `updateTime`, so comparing versions wouldn't reveal the difference. The sync has
    // to look at the drawings themselves.
    service.charts.set('A', { ...storedChart, drawList: [...damaged, ...storedChart.drawList.slice(1)] })
    for (const page of [phone, tablet]) {
      page.connection++
      page.reconnect()
    }
    await pause()
    for (const charts of [phone.charts, tablet.charts, [...service.charts.values()]]) {
      expect(charts.map(({ drawList }) => drawList.map(({ name }) => name))).toEqual([['a', 'b']])
    }
  },
)

test('a new chart isn’t lost if another device loads the server’s list after the chart’s broadcast, but before its upload', async () => {
  const service = new Service(createRandom(1))
  const [phone, tablet] = [new Page(service, 0), new Page(service, 0)]
  const line = (name: string) => ({ name }) as SyncRecord['drawList'][0]
  for (const page of [phone, tablet]) Object.assign(page.start(), { hasGoodConnection: true })
  // Another chart makes sure that the server's list isn't empty later. An empty list could be
  // taken for a loss of data, which is a different case.
  phone.save('B', { panelInfo: {}, drawList: [line('b')] }, ['b'])
  await vi.advanceTimersByTimeAsync(5000)
  // Delays just the next request by two seconds, which is the upload of chart A. The inner call
  // already reaches the real method, because the replacement is used up by then.
  const call = vi.spyOn(service, 'call').mockImplementationOnce(async (from, act) => {
    await wait(2000)
    return service.call(from, act)
  })
  phone.save('A', { panelInfo: {}, drawList: [line('a')] }, ['a'])
  await vi.advanceTimersByTimeAsync(500)
  expect(call).toHaveBeenCalledOnce()
  tablet.connection++
  tablet.reconnect()
  await vi.advanceTimersByTimeAsync(1000)
  // The list was loaded before the upload, so the tablet drops the new chart for the moment. It
  // has to return once the upload is done.
  expect(tablet.charts.map(({ name }) => name)).toEqual(['B'])
  await vi.advanceTimersByTimeAsync(5000)
  expect([phone.charts.length, tablet.charts.length, service.charts.size]).toEqual([2, 2, 2])
})

test('if the server rejects a new chart at first, all devices keep the chart, and it is uploaded later', async () => {
  const { service, phone, tablet } = startTwoDevices()
  const line = (name: string) => ({ name }) as SyncRecord['drawList'][0]
  phone.save('B', { panelInfo: {}, drawList: [line('b')] }, ['b'])
  await pause()
  // The exception passes through `call` as a rejected request. Because `hasNoResponse` is mocked
  // to return true, the syncer treats it like a failed connection and tries again later.
  const refusal = vi.spyOn(service.charts, 'set').mockImplementation(() => {
    throw new Error('Refused')
  })
  phone.save('A', { panelInfo: { period: 'H1' }, drawList: [line('a')] }, ['a'])
  await vi.advanceTimersByTimeAsync(500)
  tablet.save('A', { panelInfo: { period: 'M5' }, drawList: [line('a')] }, ['panelInfo.period'])
  await vi.advanceTimersByTimeAsync(minute)
  refusal.mockRestore()
  await pause()
  expect([phone.charts.length, tablet.charts.length, service.charts.size]).toEqual([2, 2, 2])
})

test('a chart that is deleted right before a sign-out is deleted on the server once its user has signed in again', async () => {
  const service = new Service(createRandom(1))
  const phone = Object.assign(new Page(service, 0).start(), { hasGoodConnection: true })
  const remove = vi.spyOn(service, 'remove')
  for (const value of [1, 2]) {
    await vi.advanceTimersByTimeAsync(5000)
    phone.save('A', { panelInfo: {}, drawList: [{ name: 'a', value } as object as SyncRecord['drawList'][0]] }, ['a'])
  }
  phone.remove('A')
  // Follows the deletion without any delay, so the request can't have been sent yet. The pending
  // deletion must survive in the storage of the phone until `restart` opens a page there again.
  phone.syncer.startSession()
  await vi.advanceTimersByTimeAsync(5000)
  expect(remove, 'while another user is signed in').not.toHaveBeenCalled()
  expect(service.charts.size).toBe(1)
  const nextPage = phone.restart()
  await vi.advanceTimersByTimeAsync(5000)
  expect([nextPage.charts, [...service.charts]]).toEqual([[], []])
})

test('a chart is kept if another device deletes it without having received its newest drawing', async () => {
  const service = new Service(createRandom(1))
  const phone = Object.assign(new Page(service, 0).start(), { hasGoodConnection: true })
  const line = (name: string) => ({ name, belong: 'A' }) as SyncRecord['drawList'][0]
  const save = async (...names: string[]) => {
    phone.save('A', { panelInfo: {}, drawList: names.map(line) }, names.slice(-1))
    await vi.advanceTimersByTimeAsync(5000)
    return phone.charts[0].updateTime
  }
  const firstVersion = await save('a')
  const newestVersion = await save('a', 'b')
  // The first deletion refers to a version without drawing `b`, so the phone keeps its chart and
  // uploads it again. This also prepares the second round, in which the deletion is newer than
  // anything on the phone and therefore wins.
  for (const [updateTime, expectedCount] of [
    [firstVersion, 1],
    [newestVersion + 10_000, 0],
  ]) {
    service.remove('A')
    phone.receive({ name: 'A', sync: false, updateTime })
    await vi.advanceTimersByTimeAsync(5000)
    expect([phone.charts.length, service.charts.size]).toEqual([expectedCount, expectedCount])
  }
})

test('if a device misses the broadcast of a new drawing and then deletes the chart, all devices keep the drawing', async () => {
  const { service, phone, tablet } = startTwoDevices()
  phone.open('A').draw({ name: 'a' })
  await pause()
  // Swallows a single broadcast, so the phone deletes a version of the chart that lacks `b`.
  vi.spyOn(phone, 'receive').mockImplementationOnce(() => {})
  tablet.open('').draw({ name: 'b' })
  await pause()
  phone.remove('A')
  await pause()
  for (const charts of [phone.charts, tablet.charts, [...service.charts.values()]]) {
    expect(charts.flatMap(({ drawList }) => drawList.map(({ name }) => name))).toContain('b')
  }
})

test('if a drawing that was made offline restores a deleted chart, the chart isn’t shared any more', async () => {
  const { service, phone, tablet } = startTwoDevices()
  // Keeps the server's list from becoming empty when chart A is deleted, so the tablet can't
  // mistake the deletion for a loss of data.
  phone.open('B', symbols[1]).draw({ name: 'other', symbolId: symbols[1] })
  phone.open('A').draw({ name: 'a' }).share(true)
  await pause()
  Object.assign(tablet, { isAsleep: true, connection: 0 })
  tablet.open('').draw({ name: 'b' })
  phone.remove('A')
  await pause()
  Object.assign(tablet, { isAsleep: false, connection: 2 })
  tablet.reconnect()
  await pause()
  expect(service.charts.get('A')).toMatchObject({ share: false })
})

test('if a page ends before it has uploaded its changes, another page on the same phone uploads them', async () => {
  const service = new Service(createRandom(1))
  const storage = new Storage()
  const [ending, page] = [new Page(service, 0, storage), new Page(service, 0, storage)]
  for (const openPage of [ending, page]) Object.assign(openPage.start(), { hasGoodConnection: true })
  page.open('B', symbols[1]).draw({ name: 'c' })
  ending.open('A').draw({ name: 'a' })
  await pause()
  // The next request hangs, as if the page had ended before sending it. That is the upload of
  // drawing `b`, which the other page must find in the shared storage.
  vi.spyOn(service, 'call').mockReturnValueOnce(new Promise(() => {}))
  ending.draw({ name: 'b' })
  await vi.advanceTimersByTimeAsync(1000)
  ending.syncer.startSession()
  Object.assign(ending, { connection: 0, hasEnded: true })
  page.draw({ name: 'd' })
  await pause()
  expect(service.charts.get('A')?.drawList.map(({ name }) => name)).toEqual(['a', 'b'])
})

test('a drawing that couldn’t be uploaded stays, even if its chart was changed and deleted on another device meanwhile', async () => {
  const { service, phone, tablet } = startTwoDevices()
  phone.open('B', symbols[1]).draw({ name: 'other', symbolId: symbols[1] })
  phone.open('A').draw({ name: 'a' })
  await pause()
  Object.assign(tablet, { isAsleep: true, connection: 0 })
  tablet.open('').draw({ name: 'b' })
  await pause()
  phone.draw({ name: 'c' })
  await pause()
  const refusal = vi.spyOn(service.charts, 'set').mockImplementation(() => {
    throw new Error('Refused')
  })
  // The phone must not hear of drawing `b`, which the tablet broadcasts but can't upload. Its
  // deletion is therefore based on a version without this drawing.
  Object.assign(phone, { isPushBroken: true })
  Object.assign(tablet, { isAsleep: false, connection: 2 })
  tablet.reconnect()
  await vi.advanceTimersByTimeAsync(minute)
  phone.remove('A')
  await vi.advanceTimersByTimeAsync(minute)
  refusal.mockRestore()
  await pause()
  expect(service.charts.get('A')?.drawList.map(({ name }) => name)).toContain('b')
})

test('after a reconnect, a device only repeats its broadcasts of the last minute', async () => {
  const service = new Service(createRandom(1))
  const devices = [new Page(service, 0), new Page(service, -2 * 60 * minute)]
  for (const page of devices) Object.assign(page.start(), { hasGoodConnection: true })
  for (const name of ['A', 'B']) {
    await vi.advanceTimersByTimeAsync(1000)
    devices[0].save(name, { panelInfo: {}, drawList: [{ name, belong: name } as SyncRecord['drawList'][0]] }, [name])
    await vi.advanceTimersByTimeAsync(5000)
    // Set up after the first broadcast, so it records repetitions only. The expected result names
    // one sender and one chart: the second device must not repeat what it merely received,
    // although its clock is two hours behind, and in the second round, chart A is too old to be
    // repeated.
    const push = vi.spyOn(service, 'push')
    for (const page of devices) {
      page.setClock()
      page.connection++
      page.reconnect()
      await vi.advanceTimersByTimeAsync(5000)
    }
    expect(push.mock.calls.map(([from, chart]) => [devices.indexOf(from as Page), chart.name])).toEqual([[0, name]])
    push.mockRestore()
    await vi.advanceTimersByTimeAsync(5 * minute)
  }
})

/**
 * Returns the content of a chart for gold with one line. The chart is provisional: it will be merged into the user's
 * own chart for gold, if there is one.
 */
const goldContent = (name: string) => {
  const panelInfo = { stock: { symbolId: symbols[0] } } as SyncRecord['panelInfo']
  const line = { name: `line ${name}`, belong: name, symbolId: symbols[0] } as SyncRecord['drawList'][0]
  return { panelInfo, drawList: [line], begunFor: symbols[0] }
}

test('the server keeps the newest version of a chart, even if an older one of another device arrives later', async () => {
  const service = new Service(createRandom(1))
  const phone = Object.assign(new Page(service, 0).start(), { hasGoodConnection: true })
  phone.save('A', goldContent('A'), ['line A'])
  await vi.advanceTimersByTimeAsync(5000)
  const [older] = phone.charts
  phone.save('A', { ...goldContent('A'), drawList: [] }, ['line A'])
  await vi.advanceTimersByTimeAsync(5000)
  // Puts the older version on the server and broadcasts it, as if a slow device had uploaded it
  // last. The phone has to notice that its own version is newer, and upload that again.
  service.charts.set('A', copy(older))
  phone.receive(copy(older))
  await vi.advanceTimersByTimeAsync(5000)
  expect(service.charts.get('A')?.drawList).toEqual([])
})

test('if a chart can’t be deleted, its latest drawing is still uploaded', async () => {
  const service = new Service(createRandom(1))
  const phone = Object.assign(new Page(service, 0).start(), { hasGoodConnection: true })
  vi.spyOn(service, 'remove').mockImplementationOnce(() => {
    throw new Error('Refused')
  })
  phone.save('A', goldContent('A'), ['line A'])
  // Comes right after the change, before it can have been uploaded. When the server refuses the
  // deletion, the chart has to return to the list and its pending upload must still take place.
  phone.remove('A')
  await vi.advanceTimersByTimeAsync(5000)
  expect([phone.charts.length, service.charts.size]).toEqual([1, 1])
})

test('while Sync is off, a chart that is shared again isn’t merged with a chart that the user created as a guest', async () => {
  const service = Object.assign(new Service(createRandom(1)), { isSyncOn: false })
  const phone = Object.assign(new Page(service, 0).start(), { hasGoodConnection: true })
  for (const name of ['own', 'guest']) phone.save(name, goldContent(name), [`line ${name}`])
  // `save` doesn't set the shown chart, and `share` needs one. Both charts are begun for gold, so
  // they would be candidates for a merge.
  phone.shownVersion = phone.charts.find(({ name }) => name === 'own')
  for (const isOn of [true, false, true]) {
    await pause()
    phone.setClock()
    phone.share(isOn)
  }
  await pause()
  const lines = phone.charts.map(({ name, drawList }) => [name, ...drawList.map((line) => line.name)])
  expect(lines.sort()).toEqual([
    ['guest', 'line guest'],
    ['own', 'line own'],
  ])
  expect(service.charts.get('own')?.drawList).toHaveLength(1)
})

test('while Sync is off, later changes of a chart whose sharing has ended aren’t uploaded', async () => {
  const service = Object.assign(new Service(createRandom(1)), { isSyncOn: false })
  const phone = Object.assign(new Page(service, 0).start(), { hasGoodConnection: true })
  phone.open('A').draw({ name: 'a' }).share(true)
  await pause()
  phone.share(false)
  await pause()
  phone.draw({ name: 'private' })
  await pause()
  // The server knows that the sharing has ended, but still has only the first drawing. The array
  // must match in length, so an uploaded `private` would fail here.
  expect(service.charts.get('A')).toMatchObject({ share: false, drawList: [{ name: 'a' }] })
})

test('a chart for the euro that was made offline isn’t merged into a chart that another device has switched from gold to the euro', async () => {
  const { service, phone, tablet } = startTwoDevices()
  phone.open('gold').draw({ name: 'a' })
  await pause()
  Object.assign(tablet, { isAsleep: true, connection: 0 })
  tablet.open('euro', symbols[1]).draw({ name: 'b', symbolId: symbols[1] })
  // Both charts now show the euro, but this one was begun for gold. The chart that the tablet
  // began for the euro must stay separate, so two charts with one drawing each are expected.
  phone.switchSymbol(symbols[1])
  await pause()
  Object.assign(tablet, { isAsleep: false, connection: 2 })
  tablet.reconnect()
  await pause()
  expect([...service.charts.values()].map(({ drawList }) => drawList.length)).toEqual([1, 1])
})

test('a chart for gold that was made offline isn’t merged into a chart that the user switches to gold afterwards', async () => {
  const { service, phone } = startTwoDevices()
  phone.open('own').draw({ name: 'average', symbolId: '' }).switchSymbol(symbols[1])
  await pause()
  Object.assign(phone, { isAsleep: true, connection: 0 })
  phone.open('begun').draw({ name: 'line' })
  // Opens the chart `own`, which shows the euro at this point, and switches it back to gold while
  // the phone is offline. Since this happens after `begun` was drawn on, `own` must not absorb
  // that chart.
  phone.open('', symbols[1]).switchSymbol(symbols[0])
  await pause()
  Object.assign(phone, { isAsleep: false, connection: 2 })
  phone.reconnect()
  await pause()
  expect([...service.charts.values()].map(({ drawList }) => drawList.length)).toEqual([1, 1])
})
