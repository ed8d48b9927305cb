/**
 * Three devices of one user, one of them with an older page and one with two pages of the app, do thousands of things at random
 * on bad lines. In the end they must all have the same, and the server too.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { chanceFrom } from '../../../../standin/market/random'
import type { PushedChart, SyncRecord } from '../../records'
import { changedChart, laterThan, nextVersion, objectsOf, sharing, symbol } from './changeTimes'
import { ownChartFor } from './chartSymbols'
import { mergeCharts } from './mergeCharts'
import { chartWithLinesOf, withBegun, withChanged } from './provisionalCharts'
import { useExchange } from './syncCharts'
import { type ServedList, servedIn } from './syncStates'

vi.mock('../../../webchart/engine', async () => ({
  ...(await import('../../../webchart/panels/panelParam')),
  ...(await import('../../../webchart/objects/transientState')),
  ...(await import('../../../webchart/vocabulary/toolTypes')),
}))
// Only the line fails here.
vi.mock('../../net/client', () => ({ isUnanswered: () => true, leavesOpen: () => true }))
// Node.js has a navigator of its own, which takes no other value.
vi.hoisted(() =>
  Object.defineProperties(globalThis, { addEventListener: { value() {} }, navigator: { value: { onLine: true } } }),
)

const minute = 60_000
const symbols = ['gold', 'euro']

/** Chances that come again with the same seed. */
function chances(seed: number) {
  const next = chanceFrom(seed)
  return {
    next,
    happens: (chance: number) => next() < chance,
    below: (end: number) => Math.floor(next() * end),
    one: <Item>(list: readonly Item[]): Item => list[Math.floor(next() * list.length)],
  }
}
type Chances = ReturnType<typeof chances>
type Look = Pick<SyncRecord, 'panelInfo' | 'drawList' | 'begunFor'>

const copy = <Value>(value: Value): Value => structuredClone(value)
const later = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

/** Keeps the last record that arrives, and passes on what the devices tell each other. */
class Service {
  charts = new Map<string, SyncRecord>()
  /** The drawings that nobody has deleted, alone or with their chart. */
  readonly drawn = new Map<string, Set<string>>()
  readonly devices: Device[] = []
  requests = 0
  isSyncOn = true
  /** How many requests are lost on a bad line, and as many answers. */
  losses = 0.1

  constructor(readonly luck: Chances) {}

  /** Late and lost requests and answers. */
  async call<Answer>(from: Device, act: () => Answer): Promise<Answer> {
    // A page that has ended asks for nothing more.
    if (from.hasEnded) return new Promise(() => {})
    this.requests++
    const { luck } = this
    const fail = () => Promise.reject(Object.assign(new Error('No line'), { code: 'Network Error' }))
    await later(luck.below(from.isCalm ? 100 : 3000))
    if (from.isAsleep || (!from.isCalm && luck.happens(this.losses))) return fail()
    const answer = copy(act())
    await later(luck.below(from.isCalm ? 100 : 3000))
    if (from.isAsleep || (!from.isCalm && luck.happens(this.losses))) return fail()
    from.speak()
    return answer
  }

  /** Also what has arrived since its user deleted the chart elsewhere: nobody can tell that from what was there before. */
  remove(name: string): void {
    for (const drawing of this.charts.get(name)?.drawList ?? []) this.drawn.get(name)?.delete(drawing.name)
    this.charts.delete(name)
  }

  push(from: Device, data: PushedChart): void {
    if (!from.connection || from.isDeaf) return
    for (const device of this.devices) {
      const { connection } = device
      if (device === from || !connection) continue
      const arrives = later(20 + this.luck.below(50))
      arrives.then(() => {
        if (device.connection !== connection || device.isDeaf) return
        device.speak()
        device.hear(copy(data))
      })
    }
  }
}

abstract class Device {
  isAsleep = false
  /** The push connection is dead, and nobody has noticed. */
  isDeaf = false
  isCalm = false
  hasEnded = false
  connection = 1
  charts: SyncRecord[] = []

  constructor(
    protected readonly service: Service,
    protected readonly clockError: number,
  ) {
    service.devices.push(this)
  }

  /** From here on the clock is this device's. */
  speak(): void {
    vi.spyOn(Date, 'now').mockImplementation(() => performance.timeOrigin + performance.now() + this.clockError)
  }

  abstract hear(data: PushedChart): void
  hearSwitch(): void {}
  abstract reconnect(): void
  /** Gives the chart another look, in which `names` have changed. */
  protected abstract save(name: string, look: Look, names: readonly string[]): void
  abstract remove(name: string): void

  /** The user draws, moves or deletes something, or changes a setting. */
  act(): void {
    const { luck } = this.service
    this.speak()
    const name = luck.one(['A', 'A', 'A', 'B'])
    if (luck.happens(0.01) && this.charts.some((record) => record.name === name)) {
      this.remove(name)
      this.service.drawn.delete(name)
      return
    }
    const chart = this.charts.find((record) => record.name === name)
    const { panelInfo = { period: '', k_line_type: 0 }, drawList = [] } = chart ?? {}
    const value = `${luck.below(1e9)}`
    if (luck.happens(0.05)) {
      // A glance at another symbol.
      const stock = { symbolId: luck.one(symbols) } as SyncRecord['panelInfo']['stock']
      this.save(name, { panelInfo: { ...panelInfo, stock }, drawList }, ['panelInfo.stock'])
      return
    }
    if (luck.happens(0.15)) {
      const field = luck.one(['period', 'k_line_type'] as const)
      const { [field]: _, ...others } = panelInfo
      // Older pages never say what they have taken away.
      const isLeft = this instanceof Page && luck.happens(0.3)
      this.save(name, { panelInfo: isLeft ? others : { ...others, [field]: value }, drawList }, [`panelInfo.${field}`])
      return
    }
    const left = this.service.drawn.get(name) ?? new Set()
    this.service.drawn.set(name, left)
    const old = luck.happens(0.6) ? luck.one(drawList) : undefined
    if (old && luck.happens(0.3)) {
      // A panel below the bars goes with all that is on it.
      const gone = drawList.filter((obj) => obj === old || (old.draw_where && obj.belong === old.draw_where))
      for (const obj of gone) left.delete(obj.name)
      const names = gone.map((obj) => obj.name)
      this.save(name, { panelInfo, drawList: drawList.filter((obj) => !gone.includes(obj)) }, names)
      return
    }
    const panels = drawList.flatMap(({ draw_where }) => draw_where || [])
    const belong = luck.happens(0.2) && panels.length > 0 ? luck.one(panels) : name
    const isIndicator = belong === name && luck.happens(0.1)
    const symbolId = panelInfo.stock?.symbolId ?? symbols[0]
    const made = { name: `object ${value}`, belong, draw_where: isIndicator ? `panel ${value}` : '', symbolId }
    const drawing = { ...(old ?? made), value } as SyncRecord['drawList'][0]
    // An older page lets go of what it has sent, though nobody may have got it.
    if (!old && this instanceof Page) left.add(drawing.name)
    this.save(name, { panelInfo, drawList: [...drawList.filter((obj) => obj !== old), drawing] }, [drawing.name])
  }
}

/** What a phone keeps for the pages of the app on it. */
class Storage {
  readonly pages = new Set<Page>()
  /** Comes to the other pages when one has stored its charts. */
  word = () => Promise.resolve()
  private known: ServedList = {}
  private charts: readonly SyncRecord[] = []

  readonly served = servedIn(
    () => this.known,
    (list) => {
      this.known = list
    },
  )

  /** Maps names of charts to their newest `updateTime` on this phone, also after a deletion: the chart may still be on show. */
  readonly newestTimes = new Map<string, number>()

  read = () => copy(this.charts.filter((record) => !this.served.isDeleted(record.name, record)))
  write(charts: readonly SyncRecord[], from: Page): void {
    if (JSON.stringify(charts) === JSON.stringify(this.charts)) return
    this.charts = copy(charts)
    for (const { name, updateTime } of charts) {
      this.newestTimes.set(name, Math.max(updateTime, this.newestTimes.get(name) ?? 0))
    }
    for (const page of this.pages) if (page !== from) this.word().then(() => page.readAnew())
  }
}

class Page extends Device {
  constructor(
    service: Service,
    clockError: number,
    private readonly storage = new Storage(),
  ) {
    super(service, clockError)
    this.charts = storage.read()
    storage.pages.add(this)
  }

  /** How the chart on show was last saved. */
  shown?: SyncRecord

  readonly exchange = useExchange({
    service: {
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
    line: () => ({
      connection: this.connection,
      opening: () => Promise.resolve(),
      send: (frame) => {
        const { type, data } = JSON.parse((frame as { data: string }).data)
        if (type === 'chartData') this.service.push(this, data)
        else for (const device of this.service.devices) if (device !== this) later(50).then(() => device.hearSwitch())
      },
    }),
    servedOfUser: () => this.storage.served,
    hasServer: () => true,
    charts: () => this.charts,
    setCharts: (list) => this.keep(list),
    ownFor: ownChartFor,
  })

  start(): this {
    this.exchange.changeUser()
    this.exchange.learnCharts()
    return this
  }

  /** The app ends at any moment, and another page takes this one's place. What was on its way may still arrive. */
  restart(): Page {
    const { service, storage, clockError, isAsleep } = this
    this.exchange.changeUser()
    Object.assign(this, { connection: 0, hasEnded: true })
    storage.pages.delete(this)
    const next = new Page(service, clockError, storage)
    Object.assign(next, { isAsleep, connection: Number(!isAsleep) })
    next.speak()
    return next.start()
  }

  private keep(list: SyncRecord[]): void {
    if (!this.storage.pages.has(this)) return
    this.charts = list
    this.storage.write(list, this)
  }

  /** Another page on this phone has stored its charts. */
  readAnew(): void {
    if (!this.storage.pages.has(this)) return
    this.speak()
    this.exchange.takeStored(this.storage.read())
  }

  hear = (data: PushedChart) => this.exchange.takePushed(data)
  override hearSwitch = () => this.exchange.takeSync(true)
  reconnect = () => this.exchange.catchUp()
  remove = (name: string) => void this.exchange.deleteEverywhere(name).catch(() => {})

  save(name: string, look: Look, names: readonly string[]): void {
    const before = this.charts.find((record) => record.name === name)
    const updateTime = laterThan(before, { updateTime: this.storage.newestTimes.get(name) ?? 0 })
    const now = { name, ...look, sync: true, share: false, source: 'APP', updateTime }
    this.keep(withChanged(this.charts, before, changedChart(before, now, names)))
    this.exchange.sendChanges()
  }

  /** Changes the chart on show, whatever has become of it in the list meanwhile. */
  private change(changes: Partial<SyncRecord>, names: readonly string[]): this {
    const saved = this.charts.find(({ name }) => name === this.shown?.name)
    const own = saved || changes.share !== undefined ? undefined : chartWithLinesOf(this.shown!, this.charts)
    if (own && !own.share) {
      // The page shows it by now.
      this.shown = withBegun(own, { ...this.shown!, ...changes }, names)
      this.keep(withChanged(this.charts, own, this.shown))
      this.exchange.sendChanges()
      return this
    }
    const { begunFor } = saved ?? this.shown!
    this.shown = nextVersion(this.shown!, { ...changes, begunFor }, names)
    const record = saved ? mergeCharts(this.shown, saved) : this.shown
    this.keep(withChanged(this.charts, saved, record))
    if (saved) this.exchange.sendChanges()
    else this.exchange.learnCharts()
    return this
  }

  share = (isOn: boolean) => this.change({ share: isOn }, [sharing])
  /** Full screen opens the symbol: the chart that its user has for it, or a new one. In the small view a symbol may have several. */
  open(name: string, symbolId = symbols[0], isFull = true): this {
    const begunFor = isFull ? symbolId : undefined
    const begun = { name, panelInfo: { stock: { symbolId } }, begunFor, drawList: [], updateTime: 1, sync: true }
    this.shown = ownChartFor(begunFor, this.charts) ?? (begun as object as SyncRecord)
    return this
  }

  /** The chart on show goes on with another symbol. */
  move = (symbolId: string) =>
    this.change({ panelInfo: { ...this.shown?.panelInfo, stock: { symbolId } } as SyncRecord['panelInfo'] }, [symbol])
  draw(...added: readonly Partial<SyncRecord['drawList'][0]>[]): this {
    const { name: belong, drawList } = this.shown!
    const objects = added.map((obj) => ({ belong, symbolId: symbols[0], ...obj }) as SyncRecord['drawList'][0])
    return this.change(
      { drawList: [...drawList, ...objects] },
      objects.map(({ name }) => name),
    )
  }
}

/** Knows no times: what it has changed stays, all else becomes as it is elsewhere. */
class OlderPage extends Device {
  private readonly unsent = new Map<string, Set<string>>()
  private isSending = false

  hear(data: PushedChart): void {
    const own = this.charts.find(({ name }) => name === data.name)
    const others = this.charts.filter((record) => record !== own)
    if (!data.sync) this.charts = this.unsent.has(data.name) ? this.charts : others
    else this.charts = [this.merge(own, data as SyncRecord), ...others]
  }

  private merge(own: SyncRecord | undefined, other: SyncRecord): SyncRecord {
    const names = this.unsent.get(other.name)
    if (!own || !names) return other
    const mine = objectsOf(own)
    const theirs = objectsOf(other)
    for (const name of names) {
      const obj = mine.get(name)
      if (obj) theirs.set(name, obj)
      else theirs.delete(name)
    }
    const panelInfo: Record<string, unknown> = { ...other.panelInfo }
    for (const [field, value] of Object.entries(own.panelInfo)) {
      if (names.has(`panelInfo.${field}`)) panelInfo[field] = value
    }
    return { ...other, panelInfo, drawList: [...theirs.values()], updateTime: laterThan(own, other) }
  }

  protected save(name: string, look: Look, names: readonly string[]): void {
    const before = this.charts.find((record) => record.name === name)
    const now = { name, ...look, sync: true, share: false, source: 'APP', updateTime: laterThan(before) }
    this.charts = [now, ...this.charts.filter((record) => record !== before)]
    this.unsent.set(name, new Set([...(this.unsent.get(name) ?? []), ...names]))
    this.send()
  }

  reconnect = () => void this.send()
  wake = () => void this.send(true)
  remove = () => {}

  private async send(mustAsk = false): Promise<void> {
    if (this.isSending) return
    this.isSending = true
    for (let isAsked = !mustAsk; !isAsked || this.unsent.size > 0; ) {
      try {
        const list = await this.service.call(this, () => [...this.service.charts.values()])
        isAsked = true
        for (const record of list) this.hear(record)
        const served = new Set(list.map(({ name }) => name))
        this.charts = this.charts.filter(({ name }) => served.has(name) || this.unsent.has(name))
        for (const record of this.charts.filter(({ name }) => this.unsent.has(name))) {
          const names = this.unsent.get(record.name)
          this.service.push(this, record)
          await this.service.call(this, () => void this.service.charts.set(record.name, copy(record)))
          if (this.charts.includes(record) && this.unsent.get(record.name) === names) this.unsent.delete(record.name)
        }
      } catch {
        await later(2000)
      }
    }
    this.isSending = false
  }
}

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 18, 14) })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

const pause = () => vi.advanceTimersByTimeAsync(5 * minute)

const lookOf = (charts: Iterable<SyncRecord>) =>
  Object.fromEntries(
    [...charts]
      .sort((a, b) => (a.name < b.name ? -1 : 1))
      .map(({ name, panelInfo: { changeTimes: _, ...panelInfo }, drawList }) => [
        name,
        { panelInfo, drawings: Object.fromEntries(drawList.map((obj) => [obj.name, obj.value]).sort()) },
      ]),
  )

/** One after the other they wake, on a good line. */
async function wakeAll(devices: readonly Device[]): Promise<void> {
  for (const device of devices) device.isCalm = true
  for (const [i, device] of devices.entries()) {
    await vi.advanceTimersByTimeAsync(5 * minute)
    Object.assign(device, { isAsleep: false, isDeaf: false, connection: 1000 + i })
    device.speak()
    device.reconnect()
    if (device instanceof OlderPage) device.wake()
  }
  await vi.advanceTimersByTimeAsync(5 * minute)
}

async function live(seed: number, withOlderPage: boolean) {
  const luck = chances(seed)
  vi.spyOn(Math, 'random').mockImplementation(chances(seed + 1).next)
  const service = new Service(luck)
  const behind = -2 * 60 * minute
  const storage = new Storage()
  const pages = [new Page(service, 0), new Page(service, behind, storage), new Page(service, behind, storage)]
  const older = withOlderPage ? new OlderPage(service, 5 * minute) : new Page(service, 5 * minute)
  const devices: Device[] = [...pages, older]
  for (const page of devices) if (page instanceof Page) page.start()
  for (let step = 0; step < 300; step++) {
    const place = luck.below(devices.length)
    const page = devices[place]
    const device = page instanceof Page && luck.happens(0.05) ? page.restart() : page
    devices[place] = device
    if (!device.isAsleep && luck.happens(0.8)) device.act()
    if (luck.happens(0.05)) device.isDeaf = device.connection > 0
    if (luck.happens(0.1)) {
      device.isAsleep = !device.isAsleep
      device.connection = device.isAsleep ? 0 : step + 2
      device.isDeaf = false
      device.speak()
      if (!device.isAsleep) device.reconnect()
    }
    await vi.advanceTimersByTimeAsync(luck.below(luck.happens(0.1) ? 10 * minute : 4000))
  }
  await wakeAll(devices)
  const { requests } = service
  await vi.advanceTimersByTimeAsync(60 * minute)
  return { service, devices, isQuiet: service.requests === requests }
}

/** What several devices begin for the same symbol, before they know of each other. Other charts may be left with it, too. */
async function begin(seed: number, hasOthers: boolean) {
  const luck = chances(seed)
  vi.spyOn(Math, 'random').mockImplementation(chances(seed + 1).next)
  const service = new Service(luck)
  const storage = new Storage()
  const pages = [new Page(service, 0, storage), new Page(service, 0, storage), new Page(service, 5 * minute)]
  pages.push(new Page(service, -2 * minute))
  const drawn = new Set<string>()
  for (const page of pages) page.start()
  for (let step = 0; step < 30; step++) {
    const place = luck.below(pages.length)
    if (luck.happens(0.1)) pages[place] = pages[place].restart()
    const page = pages[place]
    page.speak()
    if (hasOthers && luck.happens(0.1)) {
      const panelInfo = { stock: { symbolId: symbols[0] } } as SyncRecord['panelInfo']
      const indicator = { name: `indicator ${step}` } as SyncRecord['drawList'][0]
      page.save(`panel ${luck.below(1e9)}`, { panelInfo, drawList: [indicator], begunFor: symbols[1] }, [
        indicator.name,
      ])
    }
    const own = ownChartFor(symbols[0], page.charts)
    const name = own?.name ?? `panel ${luck.below(1e9)}`
    const stock = { symbolId: symbols[0] } as SyncRecord['panelInfo']['stock']
    const line = { name: `line ${step}`, belong: name, symbolId: symbols[0] } as SyncRecord['drawList'][0]
    const { panelInfo, begunFor } = own ?? { panelInfo: { stock }, begunFor: symbols[0] }
    const drawList = own?.drawList ?? []
    const gone = drawList.length > 0 && luck.happens(0.2) ? luck.one(drawList) : undefined
    const changed = gone ?? line
    if (luck.happens(0.6)) {
      const left = gone ? drawList.filter((obj) => obj !== gone) : [...drawList, line]
      page.save(name, { panelInfo, drawList: left, begunFor }, [changed.name])
      if (gone) drawn.delete(gone.name)
      else drawn.add(line.name)
    }
    if (luck.happens(0.2)) {
      page.isAsleep = !page.isAsleep
      page.connection = page.isAsleep ? 0 : step + 2
      if (!page.isAsleep) page.reconnect()
    }
    await vi.advanceTimersByTimeAsync(luck.below(luck.happens(0.1) ? minute : 2000))
  }
  await wakeAll(pages)
  return { service, pages, drawn }
}

/** Two phones, each with a chart for the same symbol of which the other one doesn't know, when Sync is switched on. */
async function meet(
  seed: number,
  before: (phone: Page, i: number) => void,
  after: (phone: Page) => string[],
): Promise<[SyncRecord[], string[]]> {
  const luck = chances(seed)
  vi.spyOn(Math, 'random').mockImplementation(chances(seed + 1).next)
  const service = new Service(luck)
  // Who deletes or shares a chart is told when that fails.
  Object.assign(service, { isSyncOn: false, losses: 0 })
  const clockError = luck.below(2) * luck.below(2 * minute)
  const pages = [new Page(service, 0), new Page(service, clockError)]
  for (const page of pages) Object.assign(page.start(), { isCalm: luck.happens(0.3) })
  await vi.advanceTimersByTimeAsync(minute)
  const isFirst = luck.happens(0.5)
  for (const [i, page] of pages.entries()) {
    page.speak()
    page.open(`panel ${isFirst ? i : 1 - i}`)
    page.draw({ name: `line${i}` })
    before(page, i)
    // When both ask at the same moment, two charts are left.
    await vi.advanceTimersByTimeAsync(10_000 + luck.below(minute))
  }
  const [phone] = pages
  pages[luck.below(2)].exchange.switchSync()
  await vi.advanceTimersByTimeAsync(luck.below(8000))
  phone.speak()
  const left = after(phone)
  await vi.advanceTimersByTimeAsync(5 * minute)
  await wakeAll(pages)
  const charts = [...service.charts.values()]
  for (const page of pages) expect(lookOf(page.charts), `seed ${seed}`).toEqual(lookOf(charts))
  return [charts, left]
}

const count = Number(process.env.COUNT) || (process.env.SEED ? 1 : 40)
test('whatever three devices do, they come to rest alike', { timeout: 60_000 + count * 1000 }, async () => {
  const first = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)
  for (let seed = first; seed < first + count; seed++) {
    const { service, devices, isQuiet } = await live(seed, seed % 2 === 0)
    const served = lookOf(service.charts.values())
    for (const device of devices) expect(lookOf(device.charts), `seed ${seed}`).toEqual(served)
    const drawn = new Set([...service.charts.values()].flatMap(({ drawList }) => drawList.map((obj) => obj.symbolId)))
    for (const { charts } of devices) {
      for (const symbolId of drawn) {
        expect(ownChartFor(symbolId, charts)?.drawList, `seed ${seed}`).toContainEqual(
          expect.objectContaining({ symbolId }),
        )
      }
    }
    expect(isQuiet, `seed ${seed}`).toBe(true)
    // Older pages have rules of their own for what lies below the bars.
    for (const { name, drawList } of seed % 2 ? service.charts.values() : []) {
      const panels = new Set([name, ...drawList.map(({ draw_where }) => draw_where)])
      expect(
        drawList.filter(({ belong = '' }) => !panels.has(belong)),
        `seed ${seed}`,
      ).toEqual([])
    }
    for (const [name, drawn] of service.drawn) {
      expect(Object.keys(served[name]?.drawings ?? {}), `seed ${seed}`).toEqual(expect.arrayContaining([...drawn]))
    }
  }
})

test('of what three devices begin for one symbol, each line is there once', { timeout: 60_000 }, async () => {
  const first = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)
  for (let seed = first; seed < first + count; seed++) {
    const hasOthers = seed % 2 === 0
    const { service, pages, drawn } = await begin(seed, hasOthers)
    const look = lookOf(service.charts.values())
    for (const page of pages) expect(lookOf(page.charts), `seed ${seed}`).toEqual(look)
    const charts = [...service.charts.values()]
    const lines = charts.flatMap(({ drawList }) => drawList.flatMap(({ name, symbolId }) => (symbolId ? name : [])))
    expect(lines.sort(), `seed ${seed}`).toEqual([...drawn].sort())
  }
})

test('each chart of a single phone keeps its lines to itself, whatever becomes of Sync, of sharing and of the line', {
  timeout: 60_000,
}, async () => {
  const first = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)
  for (let seed = first; seed < first + count; seed++) {
    const luck = chances(seed)
    vi.spyOn(Math, 'random').mockImplementation(chances(seed + 1).next)
    const service = new Service(luck)
    let phone = new Page(service, 0).start()
    const drawn: Record<string, string[]> = {}
    const draw = (name: string) => {
      const { name: chart = '', panelInfo } = phone.shown ?? {}
      phone.draw({ name, symbolId: panelInfo?.stock?.symbolId })
      drawn[chart] = [...(drawn[chart] ?? []), name]
    }
    for (let step = 0; step < 60; step++) {
      const { name: shown = '', share } = phone.charts.find(({ name }) => name === phone.shown?.name) ?? {}
      phone.speak()
      const act = luck.one([
        () => phone.open(`chart ${step}`, luck.one(symbols)),
        () => phone.open(`chart ${step}`, luck.one(symbols), false),
        () => phone.shown && draw(`line ${step}`),
        () => phone.shown && draw(`line ${step}`),
        () => shown && phone.move(luck.one(symbols)),
        () => shown && phone.move(luck.one(symbols)),
        () => shown && phone.share(!share),
        () => phone.exchange.switchSync(),
        () => {
          Object.assign(phone, { isAsleep: !phone.isAsleep, connection: phone.isAsleep ? step + 2 : 0 })
          if (!phone.isAsleep) phone.reconnect()
        },
        () => {
          phone = phone.restart()
        },
      ])
      act()
      await vi.advanceTimersByTimeAsync(luck.below(luck.happens(0.1) ? 10 * minute : 4000))
    }
    await wakeAll([phone])
    if (!service.isSyncOn) phone.exchange.switchSync()
    await pause()
    for (const charts of [phone.charts, service.charts.values()]) {
      const lines = [...charts].map(({ name, drawList }) => [name, drawList.map((line) => line.name)])
      expect(Object.fromEntries(lines), `seed ${seed}`).toEqual(drawn)
    }
  }
})

/** What each does before they meet, what the first one does then, and what is left on each chart. */
const meetings: Readonly<Record<string, [before: (phone: Page, i: number) => void, after: (phone: Page) => string[]]>> =
  {
    'draws on his own in that moment': [
      () => {},
      (phone) => {
        phone.draw({ name: 'new' })
        return ['line0 line1 new']
      },
    ],
    'has gone on to another symbol and drawn there': [
      (phone, i) => i === 0 && phone.move(symbols[1]).draw({ name: 'other', symbolId: symbols[1] }),
      (phone) => {
        phone.move(symbols[0]).draw({ name: 'new' })
        return ['line0 line1 new other']
      },
    ],
    'has looked at it on the chart of another symbol': [
      (phone, i) => i === 0 && phone.open('other', symbols[1]).draw({ name: 'other', symbolId: symbols[1] }),
      (phone) => {
        phone.move(symbols[0]).move(symbols[1])
        return ['line0 line1', 'other']
      },
    ],
    'has the same indicators, and has drawn on one of them': [
      (phone, i) => {
        const indicator = (name: string, type: number, panel = `below ${name}${i}`) => ({
          name: `${name}${i}`,
          type,
          symbolId: '',
          draw_where: panel,
          y_control: panel,
        })
        phone.draw(indicator('ma', 200, phone.shown?.name), indicator('macd', 201), indicator('rsi', 202))
        // The same one in another place is another one.
        if (i === 0) phone.draw({ ...indicator('macd', 201, phone.shown?.name), name: 'above' })
        phone.draw({ name: `on${i}`, belong: `below rsi${i}` })
      },
      (phone) => {
        phone.draw({
          name: 'late',
          belong: phone.shown?.drawList.find(({ name }) => name.startsWith('rsi'))?.draw_where,
        })
        return ['above late line0 line1 ma macd on0 on1 rsi']
      },
    ],
    'has shared his own, and ends that and begins it anew, at first without a line': [
      (phone, i) => i === 0 && phone.share(true),
      (phone) => {
        const acts = [
          () => Object.assign(phone, { isAsleep: true }).share(false).share(true),
          () => Object.assign(phone, { isAsleep: false }).share(false),
          () => phone.share(true),
        ]
        for (const [i, act] of acts.entries()) {
          later((i + 1) * minute).then(() => {
            phone.speak()
            act()
          })
        }
        return ['line0', 'line1']
      },
    ],
  }

test.each(Object.entries(meetings))(
  'two phones get to know each other’s chart, and whoever %s sees each thing once',
  async (_, [before, after]) => {
    const first = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)
    for (let seed = first; seed < first + count; seed++) {
      const [charts, left] = await meet(seed, before, after)
      const names = charts.map(({ drawList }) =>
        drawList.map(({ name }) => name.replace(/^(ma|macd|rsi).$/, '$1')).sort(),
      )
      expect(names.map((each) => each.join(' ')).sort(), `seed ${seed}`).toEqual(left)
      for (const { name, drawList } of charts) {
        const panels = [name, ...drawList.map(({ draw_where }) => draw_where)]
        for (const { belong } of drawList) expect(panels, `seed ${seed}`).toContain(belong)
      }
    }
  },
)

test.each([
  ['on a new phone, though the server has two charts of the symbol', 'ab', 'c', ['acx', 'b']],
  ['by a guest on his second visit, right after the sign-in', 'a', 'bc', ['abcx']],
])('what is drawn %s, gets on one chart with the line before it', async (_, own, begun, left) => {
  const first = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)
  for (let seed = first; seed < first + count; seed++) {
    const luck = chances(seed)
    vi.spyOn(Math, 'random').mockImplementation(chances(seed + 1).next)
    const service = new Service(luck)
    // Only the first one is drawn in full screen, which would go on with it.
    const drawEach = async (page: Page, lines: string) => {
      for (const [i, name] of [...lines].entries()) {
        page.speak()
        page.open(`chart ${name}`, symbols[0], i === 0).draw({ name })
        await pause()
      }
    }
    const tablet = new Page(service, 0).start()
    await drawEach(tablet, own)
    const phone = Object.assign(new Page(service, luck.below(2 * minute)), { isAsleep: true, connection: 0 })
    await drawEach(phone, begun)
    phone.charts = phone.charts.map((record) => ({ ...record, begunFor: symbols[0] }))
    Object.assign(phone, { isAsleep: false, connection: 2 })
    phone.reconnect()
    await vi.advanceTimersByTimeAsync(luck.below(8000))
    phone.speak()
    phone.draw({ name: 'x' })
    await wakeAll([tablet, phone])
    const charts = [...service.charts.values()]
    for (const page of [tablet, phone]) expect(lookOf(page.charts), `seed ${seed}`).toEqual(lookOf(charts))
    const lines = charts.map(({ drawList }) => drawList.map(({ name }) => name).sort())
    expect(lines.map((names) => names.join('')).sort(), `seed ${seed}`).toEqual(left)
  }
})

test('what is drawn in two pages of the app without a line is on the user’s own chart alone when both get it back at once', async () => {
  const first = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)
  for (let seed = first; seed < first + count; seed++) {
    vi.spyOn(Math, 'random').mockImplementation(chances(seed + 1).next)
    const service = new Service(chances(seed))
    const tablet = new Page(service, 0)
    tablet.start().open('own').draw({ name: 'a' })
    await pause()
    // A page sees at once what the other one has noted of the server's list, and hears later of the charts in it.
    const storage = Object.assign(new Storage(), { word: () => later(20) })
    const pages = [new Page(service, 0, storage), new Page(service, 0, storage)]
    for (const page of pages) Object.assign(page, { isAsleep: true, connection: 0 })
    for (const [i, page] of pages.entries()) {
      page.open('begun').draw({ name: `b${i}` })
      await pause()
    }
    for (const page of pages) Object.assign(page, { isAsleep: false, connection: 2, isCalm: true }).reconnect()
    await pause()
    const lines = [...service.charts.values()].map(({ drawList }) => drawList.map(({ name }) => name).sort())
    expect(lines, `seed ${seed}`).toEqual([['a', 'b0', 'b1']])
  }
})

test('a chart that is deleted stays so with its lines, though a tablet slept that shows it, and the new one has the new lines', async () => {
  const first = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)
  for (let seed = first; seed < first + count; seed++) {
    const luck = chances(seed)
    vi.spyOn(Math, 'random').mockImplementation(chances(seed + 1).next)
    const service = new Service(luck)
    const [phone, tablet] = [new Page(service, 0), new Page(service, luck.below(2) * luck.below(2 * minute))]
    const drawn = () => [...service.charts.values()].map(({ drawList }) => drawList.map(({ name }) => name).sort())
    phone.start().open('old').draw({ name: 'a' })
    await pause()
    tablet.start()
    await pause()
    tablet.open('').draw({ name: 'b' })
    await pause()
    Object.assign(tablet, { isAsleep: true, connection: 0 })
    await pause()
    phone.speak()
    Object.assign(phone, { isCalm: true })
    phone.remove('old')
    await vi.advanceTimersByTimeAsync(10_000)
    phone.open('new').draw({ name: 'c' })
    await vi.advanceTimersByTimeAsync(luck.below(minute))
    phone.draw({ name: 'd' })
    await vi.advanceTimersByTimeAsync(luck.below(2000))
    Object.assign(tablet, { isAsleep: false, connection: 2 })
    tablet.speak()
    tablet.reconnect()
    await pause()
    expect(drawn(), `seed ${seed}`).toEqual([['c', 'd']])
    for (const page of [phone, tablet])
      expect(lookOf(page.charts), `seed ${seed}`).toEqual(lookOf(service.charts.values()))
  }
})

/** Two devices on good lines. */
function startTwo() {
  const service = new Service(chances(1))
  const [phone, tablet] = [new Page(service, 0), new Page(service, 0)]
  for (const page of [phone, tablet]) Object.assign(page.start(), { isCalm: true })
  return { service, phone, tablet }
}

test.each([
  ['has only looked at it in another period', 'period', 0],
  ['has adjusted its prices', 'adjustment', 1],
  ['has drawn on it', 'line', 1],
] as const)('a chart is deleted while another device, which has no line, %s', async (_what, change, left) => {
  const { service, phone, tablet } = startTwo()
  const line = (name: string) => ({ name, belong: 'A' }) as SyncRecord['drawList'][0]
  phone.save('A', { panelInfo: { period: 'H1' }, drawList: [line('a')] }, ['a'])
  await pause()
  Object.assign(tablet, { isAsleep: true, connection: 0 })
  if (change === 'period')
    tablet.save('A', { panelInfo: { period: 'M5' }, drawList: [line('a')] }, ['panelInfo.period'])
  else if (change === 'adjustment')
    tablet.save('A', { panelInfo: { period: 'H1', adjustment: 1 }, drawList: [line('a')] }, ['panelInfo.adjustment'])
  else tablet.save('A', { panelInfo: { period: 'H1' }, drawList: [line('a'), line('b')] }, ['b'])
  await pause()
  phone.remove('A')
  // A service without any chart has lost them.
  phone.save('B', { panelInfo: {}, drawList: [line('c')] }, ['c'])
  await pause()
  Object.assign(tablet, { isAsleep: false, connection: 2 })
  tablet.reconnect()
  await pause()
  for (const { charts } of [phone, tablet]) expect(charts.filter(({ name }) => name === 'A')).toHaveLength(left)
  expect(service.charts.has('A')).toBe(left > 0)
})

test('a user’s only chart stays deleted, though a tablet that slept takes the server’s empty list for a loss', async () => {
  const { service, phone, tablet } = startTwo()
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

test('charts stay, and go up again, when the service has lost its data; none is public any more', async () => {
  const { service, phone, tablet } = startTwo()
  phone.open('A').draw({ name: 'a' }).share(true)
  phone.open('B', symbols[1]).draw({ name: 'b' })
  await pause()
  const before = lookOf(service.charts.values())
  service.charts.clear()
  for (const page of [phone, tablet]) {
    page.connection++
    page.reconnect()
    await pause()
    for (const charts of [phone.charts, tablet.charts, service.charts.values()]) expect(lookOf(charts)).toEqual(before)
  }
  expect([...service.charts.values()].filter(({ share }) => share)).toEqual([])
})

test.each([
  ['missing', []],
  ['null', [null as never]],
])('the server gets a drawing back that is %s in its copy of the same version', async (_, damaged) => {
  const { service, phone, tablet } = startTwo()
  phone.open('A').draw({ name: 'a' }, { name: 'b' })
  await pause()
  const served = service.charts.get('A')!
  service.charts.set('A', { ...served, drawList: [...damaged, ...served.drawList.slice(1)] })
  for (const page of [phone, tablet]) {
    page.connection++
    page.reconnect()
  }
  await pause()
  for (const charts of [phone.charts, tablet.charts, [...service.charts.values()]]) {
    expect(charts.map(({ drawList }) => drawList.map(({ name }) => name))).toEqual([['a', 'b']])
  }
})

test('a new chart stays, though another device has asked for the list after the first word of it and before it was there', async () => {
  const service = new Service(chances(1))
  const [phone, tablet] = [new Page(service, 0), new Page(service, 0)]
  const line = (name: string) => ({ name }) as SyncRecord['drawList'][0]
  for (const page of [phone, tablet]) Object.assign(page.start(), { isCalm: true })
  phone.save('B', { panelInfo: {}, drawList: [line('b')] }, ['b'])
  await vi.advanceTimersByTimeAsync(5000)
  const call = vi.spyOn(service, 'call').mockImplementationOnce(async (from, act) => {
    await later(2000)
    return service.call(from, act)
  })
  phone.save('A', { panelInfo: {}, drawList: [line('a')] }, ['a'])
  await vi.advanceTimersByTimeAsync(500)
  expect(call).toHaveBeenCalledOnce()
  tablet.connection++
  tablet.reconnect()
  await vi.advanceTimersByTimeAsync(1000)
  expect(tablet.charts.map(({ name }) => name)).toEqual(['B'])
  await vi.advanceTimersByTimeAsync(5000)
  expect([phone.charts.length, tablet.charts.length, service.charts.size]).toEqual([2, 2, 2])
})

test('a new chart stays, though two devices have told each other of it and neither could send it before the list came', async () => {
  const { service, phone, tablet } = startTwo()
  const line = (name: string) => ({ name }) as SyncRecord['drawList'][0]
  phone.save('B', { panelInfo: {}, drawList: [line('b')] }, ['b'])
  await pause()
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

test('a chart that is deleted right before a sign-out goes from the server once its user is back', async () => {
  const service = new Service(chances(1))
  const phone = Object.assign(new Page(service, 0).start(), { isCalm: true })
  const remove = vi.spyOn(service, 'remove')
  for (const value of [1, 2]) {
    await vi.advanceTimersByTimeAsync(5000)
    phone.save('A', { panelInfo: {}, drawList: [{ name: 'a', value } as object as SyncRecord['drawList'][0]] }, ['a'])
  }
  phone.remove('A')
  phone.exchange.changeUser()
  await vi.advanceTimersByTimeAsync(5000)
  expect(remove, 'as another user').not.toHaveBeenCalled()
  expect(service.charts.size).toBe(1)
  const next = phone.restart()
  await vi.advanceTimersByTimeAsync(5000)
  expect([next.charts, [...service.charts]]).toEqual([[], []])
})

test('a line stays that its user hadn’t seen where the chart was deleted, though the server has lost it with the chart', async () => {
  const service = new Service(chances(1))
  const phone = Object.assign(new Page(service, 0).start(), { isCalm: true })
  const line = (name: string) => ({ name, belong: 'A' }) as SyncRecord['drawList'][0]
  const save = async (...names: string[]) => {
    phone.save('A', { panelInfo: {}, drawList: names.map(line) }, names.slice(-1))
    await vi.advanceTimersByTimeAsync(5000)
    return phone.charts[0].updateTime
  }
  const seen = await save('a')
  const newest = await save('a', 'b')
  for (const [updateTime, left] of [
    [seen, 1],
    [newest + 10_000, 0],
  ]) {
    service.remove('A')
    phone.hear({ name: 'A', sync: false, updateTime })
    await vi.advanceTimersByTimeAsync(5000)
    expect([phone.charts.length, service.charts.size]).toEqual([left, left])
  }
})

test('deleting a chart keeps a drawing of another device whose push was lost', async () => {
  const { service, phone, tablet } = startTwo()
  phone.open('A').draw({ name: 'a' })
  await pause()
  vi.spyOn(phone, 'hear').mockImplementationOnce(() => {})
  tablet.open('').draw({ name: 'b' })
  await pause()
  phone.remove('A')
  await pause()
  for (const charts of [phone.charts, tablet.charts, [...service.charts.values()]]) {
    expect(charts.flatMap(({ drawList }) => drawList.map(({ name }) => name))).toContain('b')
  }
})

test('a shared chart is private when a drawing from a sleeping device brings it back after its deletion', async () => {
  const { service, phone, tablet } = startTwo()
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

test('a page uploads the change of another page on the same phone that has ended before its upload', async () => {
  const service = new Service(chances(1))
  const storage = new Storage()
  const [ending, page] = [new Page(service, 0, storage), new Page(service, 0, storage)]
  for (const each of [ending, page]) Object.assign(each.start(), { isCalm: true })
  page.open('B', symbols[1]).draw({ name: 'c' })
  ending.open('A').draw({ name: 'a' })
  await pause()
  vi.spyOn(service, 'call').mockReturnValueOnce(new Promise(() => {}))
  ending.draw({ name: 'b' })
  await vi.advanceTimersByTimeAsync(1000)
  ending.exchange.changeUser()
  Object.assign(ending, { connection: 0, hasEnded: true })
  page.draw({ name: 'd' })
  await pause()
  expect(service.charts.get('A')?.drawList.map(({ name }) => name)).toEqual(['a', 'b'])
})

test('a line stays that couldn’t go up before its chart was deleted elsewhere, though that was changed there later', async () => {
  const { service, phone, tablet } = startTwo()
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
  Object.assign(phone, { isDeaf: true })
  Object.assign(tablet, { isAsleep: false, connection: 2 })
  tablet.reconnect()
  await vi.advanceTimersByTimeAsync(minute)
  phone.remove('A')
  await vi.advanceTimersByTimeAsync(minute)
  refusal.mockRestore()
  await pause()
  expect(service.charts.get('A')?.drawList.map(({ name }) => name)).toContain('b')
})

test('on a new push connection, a device tells again what it has told within the last minute, and nothing else', async () => {
  const service = new Service(chances(1))
  const devices = [new Page(service, 0), new Page(service, -2 * 60 * minute)]
  for (const page of devices) Object.assign(page.start(), { isCalm: true })
  for (const name of ['A', 'B']) {
    await vi.advanceTimersByTimeAsync(1000)
    devices[0].save(name, { panelInfo: {}, drawList: [{ name, belong: name } as SyncRecord['drawList'][0]] }, [name])
    await vi.advanceTimersByTimeAsync(5000)
    const push = vi.spyOn(service, 'push')
    for (const page of devices) {
      page.speak()
      page.connection++
      page.reconnect()
      await vi.advanceTimersByTimeAsync(5000)
    }
    expect(push.mock.calls.map(([from, chart]) => [devices.indexOf(from as Page), chart.name])).toEqual([[0, name]])
    push.mockRestore()
    await vi.advanceTimersByTimeAsync(5 * minute)
  }
})

/** A chart that was begun for gold, with one line. */
const begun = (name: string) => {
  const panelInfo = { stock: { symbolId: symbols[0] } } as SyncRecord['panelInfo']
  const line = { name: `line ${name}`, belong: name, symbolId: symbols[0] } as SyncRecord['drawList'][0]
  return { panelInfo, drawList: [line], begunFor: symbols[0] }
}

test('the server keeps the newest version, though another device’s older one arrives there after it', async () => {
  const service = new Service(chances(1))
  const phone = Object.assign(new Page(service, 0).start(), { isCalm: true })
  phone.save('A', begun('A'), ['line A'])
  await vi.advanceTimersByTimeAsync(5000)
  const [older] = phone.charts
  phone.save('A', { ...begun('A'), drawList: [] }, ['line A'])
  await vi.advanceTimersByTimeAsync(5000)
  service.charts.set('A', copy(older))
  phone.hear(copy(older))
  await vi.advanceTimersByTimeAsync(5000)
  expect(service.charts.get('A')?.drawList).toEqual([])
})

test('a chart that can’t be deleted goes up with what was drawn on it right before', async () => {
  const service = new Service(chances(1))
  const phone = Object.assign(new Page(service, 0).start(), { isCalm: true })
  vi.spyOn(service, 'remove').mockImplementationOnce(() => {
    throw new Error('Refused')
  })
  phone.save('A', begun('A'), ['line A'])
  phone.remove('A')
  await vi.advanceTimersByTimeAsync(5000)
  expect([phone.charts.length, service.charts.size]).toEqual([1, 1])
})

test('without Sync, what a guest has drawn doesn’t get on a chart that its user shares, ends to share and shares again', async () => {
  const service = Object.assign(new Service(chances(1)), { isSyncOn: false })
  const phone = Object.assign(new Page(service, 0).start(), { isCalm: true })
  for (const name of ['own', 'guest']) phone.save(name, begun(name), [`line ${name}`])
  phone.shown = phone.charts.find(({ name }) => name === 'own')
  for (const isOn of [true, false, true]) {
    await pause()
    phone.speak()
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

test('what a tablet without a line begins for the euro isn’t put to gold’s chart, with which the phone looks at the euro', async () => {
  const { service, phone, tablet } = startTwo()
  phone.open('gold').draw({ name: 'a' })
  await pause()
  Object.assign(tablet, { isAsleep: true, connection: 0 })
  tablet.open('euro', symbols[1]).draw({ name: 'b', symbolId: symbols[1] })
  phone.move(symbols[1])
  await pause()
  Object.assign(tablet, { isAsleep: false, connection: 2 })
  tablet.reconnect()
  await pause()
  expect([...service.charts.values()].map(({ drawList }) => drawList.length)).toEqual([1, 1])
})

test('a chart that is begun for gold while its other one is left with the euro stays apart, also when the line comes back', async () => {
  const { service, phone } = startTwo()
  phone.open('own').draw({ name: 'average', symbolId: '' }).move(symbols[1])
  await pause()
  Object.assign(phone, { isAsleep: true, connection: 0 })
  phone.open('begun').draw({ name: 'line' })
  phone.open('', symbols[1]).move(symbols[0])
  await pause()
  Object.assign(phone, { isAsleep: false, connection: 2 })
  phone.reconnect()
  await pause()
  expect([...service.charts.values()].map(({ drawList }) => drawList.length)).toEqual([1, 1])
})
