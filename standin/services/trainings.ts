/** What there is to train on in a replay: events of the last years, and a stretch of the past for each chart pattern. */
import { flag, number, oneOf, read, text } from '../fields'
import { unit } from '../market/slots'
import { Refusal } from '../refusal'
import { noBars, periodOf, standardPage } from './bars'
import { type Calls, userOf } from './calls'

const [hour, day] = [3_600_000, 86_400_000]
const unitCode = oneOf(...Object.values(unit))

const drawing = (width: number, height: number, content: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${content}</svg>`)}`

const categories = ['All', 'Favorites', 'Central banks', 'Labor market', 'Crises'].map((catName, catId) => ({
  catId,
  catName,
}))
const favourites = 1

const kinds = [
  { catId: 2, title: 'Interest rate decision', flag: '#2a5fb0', period: unit.minute, periodNum: 15 },
  { catId: 3, title: 'Employment report', flag: '#c33', period: unit.minute, periodNum: 5 },
  { catId: 4, title: 'Sell-off after a bank failure', flag: '#c90', period: unit.hour, periodNum: 1 },
  { catId: 2, title: 'End of the bond purchases', flag: '#2a5fb0', period: unit.month, periodNum: 1 },
]
const eventCount = 45

/** One every three weeks, the latest first; each keeps its id and its day. */
function bigEvents(now: number) {
  const latest = Math.floor(now / (21 * day))
  return Array.from({ length: eventCount }, (_, i) => {
    const id = latest - i - 1
    const { flag: colour, ...kind } = kinds[id % kinds.length]
    const flagUrl = drawing(3, 2, `<path fill="${colour}" d="M0 0h3v2H0z"/><path fill="#fff" d="M0 .7h3v.6H0z"/>`)
    return { ...kind, id, flagUrl, startTime: id * 21 * day + 13 * hour }
  })
}

/** Heights of the turns that make a pattern, from 0 to 10, and what the page shows with it. */
const forms: readonly (readonly [catId: number, formId: number, turns: readonly number[], formDescription: string])[] =
  [
    [1, 1, [0, 4, 2, 7, 5, 10], 'Highs and lows rise, or fall, one after the other.'],
    [1, 2, [2, 8, 2, 8, 2, 8], 'The price goes back and forth between two levels.'],
    [2, 3, [0, 9, 4, 9, 0], 'The price fails twice at the same high.'],
    [2, 4, [10, 1, 6, 1, 10], 'The price turns twice at the same low.'],
    [2, 5, [0, 9, 4, 9, 4, 9, 0], 'The price fails three times at the same high.'],
    [2, 6, [10, 1, 6, 1, 6, 1, 10], 'The price turns three times at the same low.'],
    [2, 7, [0, 6, 3, 10, 3, 6, 0], 'A high stands between two lower ones of about the same height.'],
    [2, 8, [10, 4, 7, 0, 7, 4, 10], 'A low lies between two higher ones of about the same depth.'],
    [3, 9, [0, 9, 3, 9, 6, 9], 'Lows rise towards highs that stay on one level.'],
    [3, 10, [10, 1, 7, 1, 4, 1], 'Highs fall towards lows that stay on one level.'],
    [3, 11, [0, 10, 2, 8, 4, 6], 'Highs fall and lows rise towards each other.'],
    [3, 12, [5, 6, 4, 8, 2, 10, 0], 'Highs rise and lows fall away from each other.'],
    [3, 13, [0, 10, 7, 9, 6, 8, 5], 'After a steep rise the price drifts down in a narrow band.'],
    [3, 14, [10, 0, 3, 1, 4, 2, 5], 'After a steep fall the price drifts up in a narrow band.'],
    [3, 15, [0, 6, 3, 8, 6, 9, 8], 'Highs and lows rise, the lows faster.'],
    [3, 16, [10, 4, 7, 2, 4, 1, 2], 'Highs and lows fall, the highs faster.'],
    [3, 17, [0, 10, 6, 9, 7, 8], 'After a steep rise the swings grow smaller.'],
    [3, 18, [10, 0, 4, 1, 3, 2], 'After a steep fall the swings grow smaller.'],
    [3, 19, [0, 8, 4, 8, 4, 8, 4], 'Within a trend the price rests between two levels.'],
    [3, 20, [0, 5, 2, 7, 4, 9, 6], 'Highs and lows lie on two parallel lines.'],
    [3, 21, [0, 4, 2, 8, 6, 10, 5, 7, 3], 'Five waves in the direction of the trend, three against it.'],
  ]

function formPicture(turns: readonly number[], colour: string): string {
  const points = turns.map((height, i) => `${8 + (i * 56) / (turns.length - 1)},${46 - height * 3.8}`).join(' ')
  return drawing(72, 54, `<polyline points="${points}" fill="none" stroke="${colour}" stroke-width="2"/>`)
}

const formGroups = [1, 2, 3].map((group) => ({
  catId: group,
  formList: forms
    .filter(([catId]) => catId === group)
    .map(([, formId, turns, formDescription]) => ({
      formId,
      formDescription,
      whiteImage: formPicture(turns, '#1f2533'),
      blackImage: formPicture(turns, '#e6e7eb'),
    })),
}))

const symbolAndPeriod = { symbolId: text, period: unitCode, periodNum: number }
/** Bars of a stretch with a pattern. */
const stretch = 200

export const trainingCalls: Calls = {
  'GET /quotes/chart/getBigEvents': (call) => {
    const { catId, pageIndex, pageSize } = read(call.query, { catId: number, pageIndex: number, pageSize: number })
    const { events: marked } = userOf(call).data
    const events = bigEvents(call.clock.now())
      .map((event) => ({ ...event, favour: marked.includes(event.id) }))
      .filter((event) => !catId || (catId === favourites ? event.favour : event.catId === catId))
    return {
      pageDatas: events.slice((pageIndex - 1) * pageSize, pageIndex * pageSize),
      totalCount: events.length,
      attach: JSON.stringify(categories),
    }
  },

  'POST /quotes/chart/postFavourEvent': async (call) => {
    const { id, status } = read(call.body, { id: number, status: flag })
    if (!bigEvents(call.clock.now()).some((event) => event.id === id)) throw new Refusal('There is no such event.')
    const { data } = userOf(call)
    data.events = [...data.events.filter((marked) => marked !== id), ...(status ? [id] : [])]
    await call.store.save()
  },

  'GET /quotes/chart/getClassicForm': (call) => {
    const { period, periodNum } = read(call.query, symbolAndPeriod)
    periodOf(period, periodNum)
    return formGroups
  },

  /** The market is made up, and so is the find: any stretch of the last bars. */
  'GET /quotes/chart/getRandomClassicForm': (call) => {
    const { formId, ...asked } = read(call.query, { ...symbolAndPeriod, formId: number })
    if (!forms.some(([, known]) => known === formId)) throw new Refusal('There is no such pattern.')
    const now = call.clock.now()
    const { t, te } = standardPage({ ...asked, peiod: asked.period, size: 1000, type: 0 }, now, now)
    if (t.length <= stretch) throw noBars()
    const newest = Math.floor(Math.random() * (t.length - stretch))
    return { startTime: t[newest + stretch - 1] * 1000, endTime: te[newest] * 1000 }
  },
}
