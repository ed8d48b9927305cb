/** What a user's charts look like, kept for all devices: settings, templates and the charts themselves. */
import { randomBytes } from 'node:crypto'
import { anything, flag, listOf, number, oneOf, read, record, text } from '../fields'
import { Refusal } from '../refusal'
import { type Call, type Calls, userOf } from './calls'

const settingNames = [
  'kLineTime',
  'chartHeightLevel',
  'ohlcDisplay',
  'onlyShowCross',
  'indDataDisplay',
  'periodChange',
  'fullType',
  'showDrawTool',
  'showIndicators',
  'quickTradePos',
  'indicator',
  'drawTool',
]

/** The service's own templates, which guests get too. An indicator goes by its code and keeps its usual options. */
const defaultTemplates = [
  { id: 1, name: 'Trend', desc: 'Moving average, Bollinger bands and MACD', indexList: [208, 203, 307] },
  { id: 2, name: 'Momentum', desc: 'RSI, stochastic and average true range', indexList: [310, 312, 300] },
].map(({ indexList, ...template }) => ({
  ...template,
  isDefault: true,
  drawList: [],
  indexList: indexList.map((type) => ({ type })),
}))

/** An id list comes as one text or as several. */
const idsOf = ({ query }: Call) => {
  const { idList } = read(query, { idList: anything })
  return read({ ids: [idList].flat() }, { ids: listOf(number) }).ids
}

const named = (value: unknown): (Record<string, unknown> & { name: string }) | undefined => {
  const given = record(value)
  return given && typeof given.name === 'string' && given.name !== '' ? { ...given, name: given.name } : undefined
}

export const savedChartCalls: Calls = {
  'GET /quotes/syncLine/getUseChartConfig': (call) => userOf(call).data.settings,

  'POST /quotes/syncLine/postUseChartConfig': async (call) => {
    const given = Object.entries(record(call.body) ?? {}).filter(([name]) => settingNames.includes(name))
    if (given.length === 0) throw new Refusal('The request holds no chart setting.')
    Object.assign(userOf(call).data.settings, Object.fromEntries(given))
    await call.store.save()
  },

  'GET /quotes/syncLine/getUserChartTemplate': (call) => {
    read(call.query, { isDefault: oneOf('true') })
    return [...(call.session.user ? userOf(call).data.chartTemplates : []), ...defaultTemplates]
  },

  'POST /quotes/syncLine/postUserChartTemplate': async (call) => {
    const { template } = read({ template: call.body }, { template: named })
    const { data } = userOf(call)
    const id = data.nextId++
    data.chartTemplates = [{ ...template, id }, ...data.chartTemplates.filter(({ name }) => name !== template.name)]
    await call.store.save()
    return id
  },

  'DELETE /quotes/syncLine/deleteUserChartTemplate': async (call) => {
    const ids = idsOf(call)
    const { data } = userOf(call)
    data.chartTemplates = data.chartTemplates.filter(({ id }) => !ids.includes(id))
    await call.store.save()
  },

  'GET /quotes/syncLine/getUserDrawTemplate': (call) => {
    const { type } = read(call.query, { type: number })
    return userOf(call).data.drawTemplates.filter((template) => template.type === type)
  },

  'POST /quotes/syncLine/postUserDrawTemplate': async (call) => {
    const template = read(call.body, { name: text, type: number, content: text })
    const { data } = userOf(call)
    const id = data.nextId++
    const others = data.drawTemplates.filter(({ name, type }) => name !== template.name || type !== template.type)
    data.drawTemplates = [...others, { ...template, id }]
    await call.store.save()
    return id
  },

  'DELETE /quotes/syncLine/deleteUserDrawTemplate': async (call) => {
    const ids = idsOf(call)
    const { data } = userOf(call)
    data.drawTemplates = data.drawTemplates.filter(({ id }) => !ids.includes(id))
    await call.store.save()
  },

  'GET /quotes/syncLine/getUserSyncInfo': (call) => {
    const { chartSync, charts } = userOf(call).data
    return { enabled: chartSync, userSyncLineList: charts }
  },

  'PUT /quotes/syncLine/putEnableSyncStock': async (call) => {
    userOf(call).data.chartSync = read(call.body, { enabled: flag }).enabled
    await call.store.save()
  },

  'PUT /quotes/syncLine/putEnableSyncName': async (call) => {
    const { name } = read(call.body, { name: text, enabled: oneOf(0) })
    const { data } = userOf(call)
    data.charts = data.charts.filter((chart) => chart.name !== name)
    await call.store.save()
  },

  'POST /quotes/syncLine/v2/postUserSyncLine': async (call) => {
    const { overwrite, userSyncLineList } = read(call.body, { overwrite: flag, userSyncLineList: listOf(named) })
    const { data } = userOf(call)
    const known = new Map(data.charts.map((chart) => [chart.name, chart]))
    const given = userSyncLineList.map((chart) => {
      const shareId = known.get(chart.name)?.shareId || (chart.share ? randomBytes(8).toString('hex') : '')
      return { ...chart, shareId }
    })
    const names = given.map(({ name }) => name)
    data.charts = overwrite ? given : [...given, ...data.charts.filter(({ name }) => !names.includes(name))]
    await call.store.save()
    return given.length === 1 ? given[0].shareId : ''
  },

  'POST /quotes/syncLine/postImgUrlByShareId': async (call) => {
    const { imgUrl, shareId } = read(call.body, { imgUrl: text, shareId: text })
    const chart = userOf(call).data.charts.find((known) => known.shareId === shareId)
    if (!chart || shareId === '') throw new Refusal('No chart is shared under this id.')
    chart.imgUrl = imgUrl
    await call.store.save()
  },
}
