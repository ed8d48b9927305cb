/**
 * How the chart on show looked when it came, or was last saved. What looks different since, its user has changed: so nobody has to
 * tell what was done to it, nor to think of undo.
 */
import {
  asKept,
  atRest,
  inPageColours,
  isSameObject,
  viewFields,
  webChart_GetAllDrawIndexFromPanel,
  webChart_GetPanelSyncInfo,
  webChart_ToolType,
} from '../../../webchart/engine'
import type { SyncRecord } from '../../records'
import { objectsOf, panelField, symbolIn } from './changeTimes'

export type Look = Pick<SyncRecord, 'panelInfo' | 'drawList'>

export function useBaseline(panelName: () => string | undefined) {
  let seen: Look | undefined

  /** What is as it was keeps its record: most of a thousand drawings are. */
  function lookNow(): Look | undefined {
    const name = panelName()
    const panelInfo = name && webChart_GetPanelSyncInfo(name)
    if (!panelInfo) return undefined
    const known = seen ? objectsOf(seen) : new Map()
    const drawList = webChart_GetAllDrawIndexFromPanel(name)
      .filter(({ type }) => type !== webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM)
      .map((obj) => {
        const old = known.get(obj.name)
        return old && isSameObject(old, asKept(obj)) ? old : atRest(obj)
      })
    return { panelInfo, drawList }
  }

  return {
    lookNow,
    /** Another chart is on show. */
    reset(): void {
      seen = undefined
      seen = lookNow()
    },
    /** Whatever is on show, none of it counts as changed. */
    forget(): void {
      seen = undefined
    },
    keep(look: Look): void {
      seen = look
    },
    /** The chart is one of another symbol, and not because of its user. */
    keepSymbol(): void {
      const look = lookNow()
      if (seen && look) Object.assign(seen.panelInfo, symbolIn(look))
    },
    /** The names of the things that are different now. */
    changes: (look: Look): string[] =>
      seen ? [...changedObjects(seen, look), ...changedSettings(seen, look).map(panelField)] : [],
  }
}

function changedObjects(before: Look, now: Look): string[] {
  const [old, objects] = [objectsOf(before), objectsOf(now)]
  const gone = [...old.keys()].filter((name) => !objects.has(name))
  return [...gone, ...[...objects].flatMap(([name, obj]) => (old.get(name) === obj ? [] : [name]))]
}

/** Each device has a view of its own; the symbol is compared by its id. */
const leftOut: readonly string[] = [...viewFields, 'stock']

function changedSettings(before: Look, now: Look): string[] {
  // The page's colours, and its dark mode, change without the chart's user.
  const [old, settings] = [before, now].map(({ panelInfo }): Record<string, unknown> => inPageColours(panelInfo))
  const isSame = (field: string) => JSON.stringify(old[field]) === JSON.stringify(settings[field])
  const fields = Object.keys({ ...old, ...settings }).filter((field) => !leftOut.includes(field) && !isSame(field))
  if (before.panelInfo.stock?.symbolId === now.panelInfo.stock?.symbolId) return fields
  // A price adjustment ends with its symbol.
  return ['stock', ...fields.filter((field) => field !== 'adjustment')]
}
