/*
 * Checks the conversion between instants and wall times in named and fixed zones. Luxon's zone
 * rules serve as the reference over long periods, and literal times cover the minutes around a
 * clock change. The last test replaces `Intl.DateTimeFormat` to imitate browsers that format hours
 * differently.
 */
import { DateTime, IANAZone } from 'luxon'
import { expect, it, vi } from 'vitest'
import { DAY, HOUR, MINUTE } from './lengths'
import { instantOf, zoneOffset } from './zoneOffsets'

it.each([
  'America/New_York',
  'Australia/Lord_Howe',
  // Morocco and Gaza also interrupt summer time for Ramadan, Gaza in 2054 after only one week.
  'Africa/Casablanca',
  'Asia/Gaza',
])("the offsets of %s agree with the browser's in every week, even after the last listed year", (zone) => {
  const rules = IANAZone.create(zone)
  // Collects all differences, so that a failure shows every wrong instant and not just the first.
  const wrong: string[] = []
  const compare = (from: number, to: number, step: number) => {
    for (let time = from; time < to; time += step) {
      if (zoneOffset(zone, time) !== rules.offset(time) * MINUTE) wrong.push(new Date(time).toISOString())
    }
  }
  // The step is shorter than a week, so no week is skipped, and the extra 5 hours vary the time of
  // day.
  compare(Date.UTC(1990, 0), Date.UTC(2092, 0), 6 * DAY + 5 * HOUR)
  compare(Date.UTC(2400, 0), Date.UTC(2410, 0), 6 * DAY + 5 * HOUR)
  expect(wrong).toEqual([])
})

it('the offset of a time zone changes in the right minute, and wall times that clocks skip or show twice are converted', () => {
  const zone = 'America/New_York'
  // Months count from 0, so this is 10 March, 02:00 in winter time.
  const change = Date.UTC(2024, 2, 10, 7)
  expect([change - 1, change].map((time) => zoneOffset(zone, time) / HOUR)).toEqual([-5, -4])
  // The skipped 02:30 is read with the winter offset and gives 07:30 UTC. 01:30 occurs twice in
  // November, and the first one counts, still in summer time.
  const found = ['2024-03-10 02:30', '2024-11-03 01:30', '2024-11-03 02:30', '2024-07-01 00:00'].map((text) => {
    const time = instantOf(zone, DateTime.fromSQL(text, { zone: 'UTC' }).toMillis())
    return new Date(time).toISOString().slice(0, 16)
  })
  expect(found).toEqual(['2024-03-10T07:30', '2024-11-03T05:30', '2024-11-03T07:30', '2024-07-01T04:00'])
})

it('zoneOffset parses fixed time zones, and returns NaN for unknown ones', () => {
  const offsets = ['UTC', 'UTC+05:45', 'UTC-16:30', 'velmarsh', ''].map((zone) => zoneOffset(zone, 0) / HOUR)
  expect(offsets).toEqual([0, 5.75, -16.5, Number.NaN, Number.NaN])
})

// The offsets of a zone are cached until the page closes, so each case needs another zone.
it.each<{ webView: string; zone: string; offsets: number[]; read: (options: Intl.DateTimeFormatOptions) => object }>([
  {
    webView: 'doesn’t support the option hourCycle',
    zone: 'America/Chicago',
    offsets: [-6, -5],
    read: ({ hourCycle: _, ...options }) => options,
  },
  {
    webView: 'begins a day at 24:00',
    zone: 'Europe/London',
    offsets: [0, 1],
    // `hour12` is left out here because it would override `hourCycle`. The instant in January is
    // midnight in London, which this format writes as hour 24.
    read: ({ hour12, ...options }) => (hour12 === false ? { ...options, hourCycle: 'h24' } : { ...options, hour12 }),
  },
])('determines the offsets of $zone in a browser that $webView', ({ zone, offsets, read }) => {
  class OtherFormat extends Intl.DateTimeFormat {
    constructor(locales?: string, options: Intl.DateTimeFormatOptions = {}) {
      super(locales, read(options))
    }
  }
  // Inherits everything else from the real `Intl`, which itself stays unchanged.
  vi.stubGlobal('Intl', Object.create(Intl, { DateTimeFormat: { value: OtherFormat } }))
  const found = [0, 6].map((month) => zoneOffset(zone, Date.UTC(2026, month)) / HOUR)
  // Comes before the assertion, so a failure doesn't leave the replacement in place.
  vi.unstubAllGlobals()
  expect(found).toEqual(offsets)
})
