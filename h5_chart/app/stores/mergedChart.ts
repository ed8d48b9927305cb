/**
 * The one rule for a chart that lives on several devices: what its user has changed here, and the server doesn't know yet,
 * stays as it is here. All else becomes as it is there.
 */
import { type DrawObj, isSameObject, panelField, unknownChange } from '../../webchart/engine'
import type { SyncRecord } from '../records'
import { omitKeys } from '../storage'
import type { Changes } from './unsentCharts'

/** What belongs to the symbol of a chart. */
export const symbolFields: readonly string[] = (['stock', 'adjustment', 'vItemFixed'] as const).map(panelField)
/** How sharing is named among the changes of a chart. */
export const shareField = 'share'

/** A damaged list may have holes, or be none. */
const objectsOf = ({ drawList }: SyncRecord): DrawObj[] => (Array.isArray(drawList) ? drawList.filter(Boolean) : [])

export function mergeChart(here: SyncRecord, there: SyncRecord, changes: Changes): SyncRecord {
  /** Then the chart gets what either has, and of what both have the later version. */
  const isWhole = unknownChange in changes
  const isLater = here.updateTime > there.updateTime
  /** Whether what both have stays as it is here. */
  const isOwn = (name: string) => name in changes || (isWhole && isLater)

  const [own, others] = [objectsOf(here), objectsOf(there)]
  const ownByName = new Map(own.map((obj) => [obj.name, obj]))
  const known = new Set(others.map(({ name }) => name))
  const drawList = [
    ...others.flatMap((obj) => {
      if (changes[obj.name] < 0) return []
      return (isOwn(obj.name) && ownByName.get(obj.name)) || obj
    }),
    ...own.filter(({ name }) => !known.has(name) && (isWhole || name in changes)),
  ]
  const fields = Object.keys({ ...here.panelInfo, ...there.panelInfo }) as (keyof SyncRecord['panelInfo'])[]
  const panelInfo = Object.fromEntries(
    fields.flatMap((field) => {
      const from = isOwn(panelField(field)) ? here.panelInfo : there.panelInfo
      return field in from ? [[field, from[field]]] : []
    }),
  )
  return {
    ...there,
    panelInfo,
    drawList: onTheirPanels(drawList, own, here.name),
    share: (isOwn(shareField) ? here : there).share,
    shareId: there.shareId || here.shareId,
    updateTime: laterThan(here, there),
  }
}

/** A drawing below the bars brings its panel along when that was closed there, and goes when it was closed here. */
function onTheirPanels(drawList: readonly DrawObj[], own: readonly DrawObj[], chart: string): DrawObj[] {
  const panelsOf = (list: readonly DrawObj[]) => new Set([chart, ...list.map(({ draw_where }) => draw_where)])
  const open = panelsOf(drawList)
  const missing = new Set(drawList.map(({ belong = chart }) => belong).filter((panel) => !open.has(panel)))
  if (missing.size === 0) return [...drawList]
  const all = [...own.filter(({ draw_where }) => missing.has(draw_where)), ...drawList]
  const reopened = panelsOf(all)
  return all.filter(({ belong = chart }) => reopened.has(belong))
}

/** The version after those that are known: later by the clock as well, unless that is behind. */
export const laterThan = (...records: readonly (Pick<SyncRecord, 'updateTime'> | undefined)[]): number =>
  Math.max(Date.now(), ...records.map((record) => (Number(record?.updateTime) || 0) + 1))

export const isSameVersion = (a: SyncRecord, b: SyncRecord): boolean =>
  a.updateTime === b.updateTime && a.drawList?.length === b.drawList?.length && a.share === b.share

/** What a saved chart tells of the view that it was last seen in. Each device has its own. */
export const viewFields = [
  'vItemFixed',
  'first_element_idx',
  'last_element_idx',
  'axisXY_rightBottom_cross_visibility',
  '_yCurTopPixel',
  '_yCurTopValue',
  '_yCurBottomPixel',
  '_yCurBottomValue',
  '_yMaxPrice',
  '_yMinPrice',
] as const

/** Whether a user would see the same, whichever of the two is shown. */
export function looksTheSame(a: SyncRecord, b: SyncRecord): boolean {
  const settingsOf = ({ panelInfo, share }: SyncRecord) => {
    const { stock, ...settings } = omitKeys(panelInfo, viewFields)
    return JSON.stringify([Object.entries(settings).sort(), panelInfo.stock?.symbolId, Boolean(share)])
  }
  return settingsOf(a) === settingsOf(b) && Object.keys(changesBetween(a, b)).length === 0
}

/** What a version of a chart has otherwise than the one before it, as changes. */
export function changesBetween(before: SyncRecord, after: SyncRecord): Changes {
  const [old, now] = [before, after].map((record) => new Map(objectsOf(record).map((obj) => [obj.name, obj])))
  const changed = [...new Set([...old.keys(), ...now.keys()])].filter((name) => {
    const [one, other] = [old.get(name), now.get(name)]
    return !(one && other && isSameObject(one, other))
  })
  return Object.fromEntries(changed.map((name) => [name, now.has(name) ? after.updateTime : -after.updateTime]))
}
