/**
 * The one rule for a chart that lives on several devices: of each thing on it, the one that was changed later counts. So joining
 * gives the same in any order, and any number of times.
 */
import { type DrawObj, viewFields } from '../../../webchart/engine'
import type { ChangeTime, SyncRecord } from '../../records'
import {
  type ChangeTimes,
  compareTimes,
  isSetting,
  laterThan,
  objectsOf,
  panelField,
  sharing,
  thingOf,
  timesOf,
  withTimes,
} from './changeTimes'

/** Tells versions apart, also of the same time. A page that knows no times passes on those of the version before. */
export function versionId({ updateTime, panelInfo }: SyncRecord): number {
  const version = Number(panelInfo.changeTimes?.version)
  return Math.floor(version) === updateTime ? version : updateTime
}
const linkOf = ({ share, shareId }: SyncRecord) => (share && shareId) || ''

/** Older pages may have made versions of the same time. */
const isSameVersion = (a: SyncRecord, b: SyncRecord): boolean =>
  versionId(a) === versionId(b) && linkOf(a) === linkOf(b) && a.drawList?.length === b.drawList?.length

type Side = 'here' | 'there'

/** Decides thing by thing, and notes what either side hadn't heard of. */
class Decisions {
  readonly things = new Map<string, ChangeTime>()
  readonly since: number
  readonly forgotten: number
  readonly lacks = { here: false, there: false }
  private readonly times: Readonly<Record<Side, ChangeTimes>>

  constructor(
    here: SyncRecord,
    there: SyncRecord,
    private readonly common: number,
  ) {
    this.times = { here: timesOf(here), there: timesOf(there) }
    this.since = Math.max(this.times.here.since, this.times.there.since)
    this.forgotten = Math.max(this.times.here.forgotten, this.times.there.forgotten)
  }

  /** What a user has changed on either side, also what is gone on both. */
  get changed(): string[] {
    return [...this.times.here.things.keys(), ...this.times.there.things.keys()]
  }

  /** When a thing was last changed on one side. Of one that isn't there, the time at which it went. */
  private timeOn(side: Side, thing: string, isThere: boolean): ChangeTime {
    const { since, things, forgotten } = this.times[side]
    const time = things.get(thing)
    if (time || isThere) return time ?? [0, since]
    // Both had it when they last had the same, and it has gone with others since.
    const other = this.times[side === 'here' ? 'there' : 'here']
    const known = Math.max(...(other.things.get(thing) ?? [other.since]))
    return known < Math.min(this.common + 1, forgotten) ? [forgotten, 0] : [0, since]
  }

  /** The side with the later one. What only one side has was lost by the other, unless that has deleted it since. */
  decide(thing: string, hasHere = true, hasThere = true): Side {
    const here = this.timeOn('here', thing, hasHere)
    const there = this.timeOn('there', thing, hasThere)
    const difference = compareTimes(here, there) || Number(hasHere) - Number(hasThere)
    if (difference > 0) this.lacks.there = true
    if (difference < 0) this.lacks.here = true
    this.note(thing, difference < 0 ? there : here)
    return difference < 0 ? 'there' : 'here'
  }

  private note(thing: string, time: ChangeTime): void {
    // `since` tells of all others.
    if (compareTimes(time, [0, this.since]) !== 0) this.things.set(thing, time)
  }

  /** An object stays because of another one, though it was deleted. */
  keepFor(reason: string, name: string): void {
    const wanted = this.things.get(reason) ?? [0, this.since]
    const deleted = this.things.get(name) ?? [0, this.since]
    this.note(name, compareTimes(wanted, deleted) < 0 ? deleted : wanted)
    Object.assign(this.lacks, { here: true, there: true })
  }
}

/** The order of the later version, in which what only the other one has follows what stands before it there. */
function inOrder(here: SyncRecord, there: SyncRecord): string[] {
  const versions = versionId(here) > versionId(there) ? [here, there] : [there, here]
  const [later, earlier] = versions.map((record) => [...objectsOf(record).keys()])
  const known = new Set(later)
  for (const [i, name] of earlier.entries()) {
    if (!known.has(name)) later.splice(later.indexOf(earlier[i - 1]) + 1, 0, name)
  }
  return later
}

function joinObjects(here: SyncRecord, there: SyncRecord, decisions: Decisions): DrawObj[] {
  const objects = { here: objectsOf(here), there: objectsOf(there) }
  const all = [...objects.here.values(), ...objects.there.values()]
  const left = new Map<string, DrawObj>()
  const changed = decisions.changed.filter((name) => !isSetting(name))
  const order = inOrder(here, there)
  for (const name of new Set([...order, ...changed])) {
    const side = decisions.decide(name, objects.here.has(name), objects.there.has(name))
    const obj = objects[side].get(name)
    if (obj) left.set(name, obj)
  }
  // A drawing below the bars that outlives its panel brings the indicator back.
  const panels = new Set([here.name, ...[...left.values()].map(({ draw_where }) => draw_where)])
  const closed = new Map(
    all.flatMap((obj) => (obj.draw_where && !panels.has(obj.draw_where) ? [[obj.draw_where, obj]] : [])),
  )
  for (const drawing of [...left.values()]) {
    const indicator = closed.get(drawing.belong ?? '')
    if (!indicator || left.has(indicator.name)) continue
    decisions.keepFor(drawing.name, indicator.name)
    left.set(indicator.name, indicator)
  }
  // By this list, panels stand below each other.
  return order.flatMap((name) => left.get(name) ?? [])
}

type Settings = SyncRecord['panelInfo']

function joinSettings(here: SyncRecord, there: SyncRecord, decisions: Decisions): Settings {
  const records = { here, there }
  const { changeTimes: _, ...joined } = { ...there.panelInfo, ...here.panelInfo }
  for (const field of Object.keys(joined) as (keyof typeof joined)[]) {
    // What is in view are prices of the symbol: both come from the same side.
    const thing = thingOf(panelField((viewFields as readonly string[]).includes(field) ? 'stock' : field))
    const from = records[decisions.decide(thing)]
    if (field in from.panelInfo) Object.assign(joined, { [field]: from.panelInfo[field] })
    // What its user has never changed is only unknown to an older page. Without a symbol, a chart is damaged.
    else if (field !== 'stock' && timesOf(from).things.has(thing)) delete joined[field]
  }
  // What is gone on both sides has a time, too.
  for (const thing of decisions.changed.filter(isSetting)) decisions.decide(thing)
  return joined
}

export interface Joined {
  readonly record: SyncRecord
  /** The version up to which both sides now have the same. */
  readonly common: number
}

/**
 * `common` is the version that both sides last had alike. Hundreds of deletions aren't named one by one: by this version a thing
 * that one side lacks is known as deleted there, and not as new on the other.
 */
export function joinCharts(here: SyncRecord, there: SyncRecord, common = 0): Joined {
  if (isSameVersion(here, there)) return { record: here, common: there.updateTime }
  const decisions = new Decisions(here, there, common)
  const { lacks } = decisions
  const drawList = joinObjects(here, there, decisions)
  const panelInfo = joinSettings(here, there, decisions)
  const { share } = decisions.decide(sharing) === 'here' ? here : there
  // The service has told its link to one of them.
  const shareId = share ? linkOf(here) || linkOf(there) : ''
  const linked = (record: SyncRecord) => (linkOf(record) === shareId ? record : { ...record, shareId })
  const ours = linked(here)
  // This device keeps its view, also of what another one has made.
  const theirs = linked({ ...there, panelInfo: { ...panelInfo, changeTimes: there.panelInfo.changeTimes } })
  const later = { updateTime: laterThan(here, there) }

  function newest(): SyncRecord {
    // Each side has something that the other one lacks: a new version has it all.
    if (lacks.here && lacks.there) return withTimes({ ...theirs, panelInfo, drawList, share, ...later }, decisions)
    if (lacks.here) return theirs
    // Only the other side lacks something. It takes the version from here only if that is later than its own.
    if (lacks.there) return here.updateTime > there.updateTime ? ours : withTimes({ ...ours, ...later }, timesOf(here))
    // Both have the same. All devices choose the same one of the two versions, and nobody sends anything.
    return versionId(there) > versionId(here) ? theirs : ours
  }
  // As long as the other side lacks something, both have no more alike than before. No version is below 1.
  return { record: newest(), common: Math.max(lacks.there ? Math.min(common, there.updateTime) : there.updateTime, 1) }
}
