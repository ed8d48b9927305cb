/** Calls for what all devices of a user share: chart settings, templates and saved charts. */
import { randomBytes } from 'node:crypto'
import { anything, flag, listOf, number, oneOf, readFields, record, text } from '../fields'
import { Refusal } from '../refusal'
import { type Call, type Calls, requireUser } from './calls'

/**
 * postUseChartConfig stores only these settings and silently drops others, so a new chart setting
 * must be added here before it can be saved.
 */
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

/**
 * Templates that the service offers to everyone, including guests. Their indicators are stored as type codes, and
 * have the default options.
 */
const defaultTemplates = [
  { id: 1, name: 'Trend', desc: 'Moving average, Bollinger bands and MACD', indexList: [208, 203, 307] },
  { id: 2, name: 'Momentum', desc: 'RSI, stochastic and average true range', indexList: [310, 312, 300] },
].map(({ indexList, ...template }) => ({
  ...template,
  isDefault: true,
  drawList: [],
  indexList: indexList.map((type) => ({ type })),
}))

/** Reads the ids of a DELETE request. A single id arrives as a text, several ids as a list. */
const readIds = ({ query }: Call) => {
  // Wrapping and flattening turns the single id "5" into a list with one element and leaves a list
  // of ids as it is, so one reader handles both forms.
  const { idList } = readFields(query, { idList: anything })
  return readFields({ ids: [idList].flat() }, { ids: listOf(number) }).ids
}

/**
 * Serves as a field reader like `record`, but yields undefined unless there is a usable name,
 * because charts and templates are replaced by name. The other fields are kept unchecked. Setting
 * `name` again lets the compiler know that it is a string.
 */
const namedRecord = (value: unknown): (Record<string, unknown> & { name: string }) | undefined => {
  const fields = record(value)
  return fields && typeof fields.name === 'string' && fields.name !== '' ? { ...fields, name: fields.name } : undefined
}

export const savedChartCalls: Calls = {
  'GET /quotes/syncLine/getUseChartConfig': (call) => requireUser(call).data.settings,

  'POST /quotes/syncLine/postUseChartConfig': async (call) => {
    // Unknown settings don't fail the request as long as one known setting remains. Settings that
    // the page didn't send keep their stored values.
    const newSettings = Object.entries(record(call.body) ?? {}).filter(([name]) => settingNames.includes(name))
    if (newSettings.length === 0) throw new Refusal('The request contains no chart setting.')
    Object.assign(requireUser(call).data.settings, Object.fromEntries(newSettings))
    await call.store.save()
  },

  'GET /quotes/syncLine/getUserChartTemplate': (call) => {
    readFields(call.query, { isDefault: oneOf('true') })
    // The user's own templates come before the default ones. Guests get only the defaults.
    return [...(call.session.user ? requireUser(call).data.chartTemplates : []), ...defaultTemplates]
  },

  'POST /quotes/syncLine/postUserChartTemplate': async (call) => {
    // The body is wrapped in an object so that readFields can check it as a whole with
    // namedRecord.
    const { template } = readFields({ template: call.body }, { template: namedRecord })
    const { data } = requireUser(call)
    const id = data.nextId++
    // A template with the same name is replaced, and the new one goes to the front under a new id.
    // The id is set after the spread, so an id sent by the page has no effect.
    data.chartTemplates = [{ ...template, id }, ...data.chartTemplates.filter(({ name }) => name !== template.name)]
    await call.store.save()
    return id
  },

  'DELETE /quotes/syncLine/deleteUserChartTemplate': async (call) => {
    const ids = readIds(call)
    const { data } = requireUser(call)
    // Ids that the user doesn't have are ignored. The default templates aren't part of the user's
    // data, so this call can't remove them.
    data.chartTemplates = data.chartTemplates.filter(({ id }) => !ids.includes(id))
    await call.store.save()
  },

  'GET /quotes/syncLine/getUserDrawTemplate': (call) => {
    const { type } = readFields(call.query, { type: number })
    return requireUser(call).data.drawTemplates.filter((template) => template.type === type)
  },

  'POST /quotes/syncLine/postUserDrawTemplate': async (call) => {
    const template = readFields(call.body, { name: text, type: number, content: text })
    const { data } = requireUser(call)
    const id = data.nextId++
    // A drawing template is identified by its name and type together, so saving "Thin" for type 1
    // keeps a "Thin" of type 2. The saved one goes to the end, while chart templates go to the
    // front.
    const otherTemplates = data.drawTemplates.filter(
      ({ name, type }) => name !== template.name || type !== template.type,
    )
    data.drawTemplates = [...otherTemplates, { ...template, id }]
    await call.store.save()
    return id
  },

  'DELETE /quotes/syncLine/deleteUserDrawTemplate': async (call) => {
    const ids = readIds(call)
    const { data } = requireUser(call)
    data.drawTemplates = data.drawTemplates.filter(({ id }) => !ids.includes(id))
    await call.store.save()
  },

  'GET /quotes/syncLine/getUserSyncInfo': (call) => {
    const { chartSync, charts } = requireUser(call).data
    return { enabled: chartSync, userSyncLineList: charts }
  },

  'PUT /quotes/syncLine/putEnableSyncStock': async (call) => {
    requireUser(call).data.chartSync = readFields(call.body, { enabled: flag }).enabled
    await call.store.save()
  },

  'PUT /quotes/syncLine/putEnableSyncName': async (call) => {
    // The only accepted value of `enabled` is 0, so this call can only delete the chart with that
    // name, never enable one.
    const { name } = readFields(call.body, { name: text, enabled: oneOf(0) })
    const { data } = requireUser(call)
    data.charts = data.charts.filter((chart) => chart.name !== name)
    await call.store.save()
  },

  'POST /quotes/syncLine/v2/postUserSyncLine': async (call) => {
    const { overwrite, userSyncLineList } = readFields(call.body, {
      overwrite: flag,
      userSyncLineList: listOf(namedRecord),
    })
    const { data } = requireUser(call)
    const chartsByName = new Map(data.charts.map((chart) => [chart.name, chart]))
    const newCharts = userSyncLineList.map((chart) => {
      // A chart saved again under its name keeps its share id, even if it isn't marked as shared
      // this time, so ids that were given out stay valid. Only a shared chart without an id gets a
      // new one: 8 random bytes, written as 16 hexadecimal digits.
      const shareId = chartsByName.get(chart.name)?.shareId || (chart.share ? randomBytes(8).toString('hex') : '')
      return { ...chart, shareId }
    })
    const newNames = newCharts.map(({ name }) => name)
    // Without `overwrite`, the sent charts go first and replace those with the same names. If A
    // and B are stored, sending B and C gives B, C, A. With `overwrite`, A is dropped too.
    data.charts = overwrite ? newCharts : [...newCharts, ...data.charts.filter(({ name }) => !newNames.includes(name))]
    await call.store.save()
    // The response has room for one share id, so the page gets it only if it saves a single chart.
    return newCharts.length === 1 ? newCharts[0].shareId : ''
  },

  'POST /quotes/syncLine/postImgUrlByShareId': async (call) => {
    const { imgUrl, shareId } = readFields(call.body, { imgUrl: text, shareId: text })
    // Only the user's own charts are searched. The result is the stored object, so setting its
    // picture below is enough to change the data before the save.
    const chart = requireUser(call).data.charts.find((candidate) => candidate.shareId === shareId)
    if (!chart || shareId === '') throw new Refusal('No chart is shared under this id.')
    chart.imgUrl = imgUrl
    await call.store.save()
  },
}
