/** Calls that suggest what to train in a replay: past events, and time ranges with a given chart pattern. */
import { flag, number, oneOf, readFields, text } from '../fields'
import { unit } from '../market/slots'
import { Refusal } from '../refusal'
import { createPeriod, noBarsError, standardBars } from './bars'
import { type Calls, requireUser } from './calls'

const [hourMs, dayMs] = [3_600_000, 86_400_000]
const unitCode = oneOf(...Object.values(unit))

/**
 * The markup is percent-encoded because the "#" of a colour would otherwise start the URL's
 * fragment and cut the picture off.
 */
const svgUrl = (width: number, height: number, content: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${content}</svg>`)}`

/**
 * The position in this list is the category's id, and the event types below refer to it, so a new
 * name belongs at the end. "All" must stay first: its id 0 is falsy, which turns the filter off.
 */
const categories = ['All', 'Favorites', 'Central banks', 'Labor market', 'Crises'].map((catName, catId) => ({
  catId,
  catName,
}))
/**
 * No event type has this category. Its events are found by the user's own marks instead.
 */
const favouritesId = 1

/**
 * An event picks its type by its id modulo the length of this list. Adding, removing or moving an
 * entry therefore changes what existing ids stand for, including those that users have saved as
 * favourites.
 */
const eventTypes = [
  { catId: 2, title: 'Interest rate decision', flag: '#2a5fb0', period: unit.minute, periodNum: 15 },
  { catId: 3, title: 'Employment report', flag: '#c33', period: unit.minute, periodNum: 5 },
  { catId: 4, title: 'Sell-off after a bank failure', flag: '#c90', period: unit.hour, periodNum: 1 },
  { catId: 2, title: 'End of the bond purchases', flag: '#2a5fb0', period: unit.month, periodNum: 1 },
]
const eventCount = 45

/** Creates the past events, one every three weeks, newest first. The id and the date of an event never change. */
function createEvents(now: number) {
  // Counts the whole periods of 21 days since the epoch. On day 20,000 this is 952, so the ids run
  // from 951 down to 907.
  const nextEventId = Math.floor(now / (21 * dayMs))
  return Array.from({ length: eventCount }, (_, i) => {
    // The period that is still running is left out, because its event at 13:00 UTC on the first
    // day may lie in the future.
    const id = nextEventId - i - 1
    const { flag: colour, ...eventType } = eventTypes[id % eventTypes.length]
    const flagUrl = svgUrl(3, 2, `<path fill="${colour}" d="M0 0h3v2H0z"/><path fill="#fff" d="M0 .7h3v.6H0z"/>`)
    return { ...eventType, id, flagUrl, startTime: id * 21 * dayMs + 13 * hourMs }
  })
}

/**
 * Chart patterns: the prices of their turning points on a scale from 0 to 10, and the description that the page shows.
 */
const patterns: readonly (readonly [
  catId: number,
  formId: number,
  turningPoints: readonly number[],
  formDescription: string,
])[] = [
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

/**
 * Spreads the points evenly from x = 8 to x = 64. SVG's y axis points down, so price 0 lies at y =
 * 46 and price 10 at y = 8. With six points the step is 11.2, and a second price of 4 gives
 * "19.2,30.8". At least two points are needed, or the division is by zero.
 */
function patternPicture(turningPoints: readonly number[], colour: string): string {
  const points = turningPoints
    .map((price, i) => `${8 + (i * 56) / (turningPoints.length - 1)},${46 - price * 3.8}`)
    .join(' ')
  return svgUrl(72, 54, `<polyline points="${points}" fill="none" stroke="${colour}" stroke-width="2"/>`)
}

/**
 * Built once on loading, since the pictures depend on constants only. A pattern whose category
 * isn't 1, 2 or 3 would appear in no group.
 */
const patternGroups = [1, 2, 3].map((group) => ({
  catId: group,
  formList: patterns
    .filter(([catId]) => catId === group)
    .map(([, formId, turningPoints, formDescription]) => ({
      formId,
      formDescription,
      whiteImage: patternPicture(turningPoints, '#1f2533'),
      blackImage: patternPicture(turningPoints, '#e6e7eb'),
    })),
}))

const symbolAndPeriod = { symbolId: text, period: unitCode, periodNum: number }
/** Number of bars in a time range with a chart pattern. */
const patternLength = 200

/**
 * Events are computed anew for each call. Only the ids of a user's favourites are stored.
 */
export const trainingCalls: Calls = {
  'GET /quotes/chart/getBigEvents': (call) => {
    const { catId, pageIndex, pageSize } = readFields(call.query, {
      catId: number,
      pageIndex: number,
      pageSize: number,
    })
    const { events: favouriteIds } = requireUser(call).data
    // The favourite mark is added before filtering because the favourites category selects by it.
    const events = createEvents(call.clock.now())
      .map((event) => ({ ...event, favour: favouriteIds.includes(event.id) }))
      .filter((event) => !catId || (catId === favouritesId ? event.favour : event.catId === catId))
    // Pages count from 1, and the total covers all pages of the category. With 45 events and a
    // page size of 20, page 3 holds the last 5.
    return {
      pageDatas: events.slice((pageIndex - 1) * pageSize, pageIndex * pageSize),
      totalCount: events.length,
      attach: JSON.stringify(categories),
    }
  },

  'POST /quotes/chart/postFavourEvent': async (call) => {
    const { id, status } = readFields(call.body, { id: number, status: flag })
    if (!createEvents(call.clock.now()).some((event) => event.id === id)) throw new Refusal('There is no such event.')
    const { data } = requireUser(call)
    // Removing the id first keeps it from being listed twice when an event is marked again.
    data.events = [...data.events.filter((favouriteId) => favouriteId !== id), ...(status ? [id] : [])]
    await call.store.save()
  },

  'GET /quotes/chart/getClassicForm': (call) => {
    // The symbol and the period don't affect the answer, which holds the same groups for every
    // accepted request.
    const { period, periodNum } = readFields(call.query, symbolAndPeriod)
    createPeriod(period, periodNum)
    return patternGroups
  },

  /**
   * Returns a random range of the last bars. The prices are invented, so the range doesn't really contain the pattern.
   */
  'GET /quotes/chart/getRandomClassicForm': (call) => {
    const { formId, ...barFields } = readFields(call.query, { ...symbolAndPeriod, formId: number })
    if (!patterns.some(([, id]) => id === formId)) throw new Refusal('There is no such pattern.')
    const now = call.clock.now()
    const { t, te } = standardBars({ ...barFields, peiod: barFields.period, size: 1000, type: 0 }, now, now)
    // More bars than the pattern's length are required, so the random factor below is at least 1.
    // With 1000 bars, the index lies between 0 and 799.
    if (t.length <= patternLength) throw noBarsError()
    const newestIndex = Math.floor(Math.random() * (t.length - patternLength))
    // Bars are ordered from newest to oldest, so the range starts at the higher index. For index
    // 300 it runs from the start of bar 499 to the end of bar 300, which makes 200 bars.
    return { startTime: t[newestIndex + patternLength - 1] * 1000, endTime: te[newestIndex] * 1000 }
  },
}
