/** The settings of the volume profiles and of the market profile (TPO). */
import { type IndexOptionEntry, PeriodList } from '../../../webchart/engine'
import {
  checkboxRow,
  colourPicker,
  dashPicker,
  group,
  type Option,
  opacitySlider,
  optionButtons,
  row,
  type StyleRow,
  select,
  wholeNumberField,
  widthPicker,
} from '../../drawing/styleRows'
import { twoDigits } from '../../format/dates'
import { t } from '../../locales/translator'
import { utcOffsetOptions } from '../../tables/utcOffsets'
import { translateOptions } from '../translateOptions'
import type { IndicatorPanel } from './panel'

/** The times of a day in steps of 15 minutes, from "00:00" to "24:00". */
const timesOfDay: string[] = []
for (let minutes = 0; minutes <= 24 * 60; minutes += 15) {
  timesOfDay.push(`${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`)
}
const toOption = (time: string): Option => ({ value: time, label: time })

/** Creates the rows for the hours of a session, and for their time zone. */
function sessionRows({ startTime, endTime }: IndexOptionEntry): StyleRow[] {
  // The session must start before it ends.
  const startOptions = timesOfDay.filter((time) => time < String(endTime)).map(toOption)
  const endOptions = timesOfDay.filter((time) => time > String(startTime)).map(toOption)
  const utcOptions = utcOffsetOptions.map(({ value, text }) => ({ value, label: text }))
  return [
    row(t('chart.tradeTimeRange'), select('startTime', startOptions), select('endTime', endOptions)),
    row(t('chart.timeZoneSelection'), select('utc', utcOptions)),
  ]
}

/**
 * Returns the options for a calendar period, such as a day. They have texts of their own, because some languages have
 * different words for a calendar day and for a number of days.
 */
const calendarPeriodOptions = () => [
  { value: 2, label: t('chart.nowDay') },
  { value: 3, label: t('chart.nowWeek') },
  { value: 4, label: t('chart.nowMonth') },
  { value: 5, label: t('chart.nowSeason') },
  { value: 6, label: t('chart.nowYear') },
]

/** The limits of the value area (VAH, VAL), and the point of control (POC). */
const lineNames = ['VAH', 'VAL', 'POC'] as const
/**
 * Creates the row for a line of a profile. `pathPrefix` is the path of the record that contains the settings of the
 * line, such as "vp.".
 */
function valueLineRow(lineName: string, labelPrefix = '', pathPrefix = ''): StyleRow {
  const path = `${pathPrefix}${lineName.toLowerCase()}Line`
  return checkboxRow(
    `${pathPrefix}show${lineName}`,
    `${labelPrefix}${lineName}`,
    colourPicker(`${path}Color`),
    widthPicker(`${path}Width`),
    dashPicker(`${path}Style`),
  )
}
const extensionGroup = (titleSuffix: string, pathPrefix = '') =>
  group(
    `${t('chart.extendRight')}${titleSuffix}`,
    ...lineNames.map((lineName) => checkboxRow(`${pathPrefix}extend${lineName}`, lineName)),
  )

/** The layout in which `rowCount` is the height of a row in points. Otherwise, it is the number of rows. */
const fixedHeightLayout = 1
const defaultRowCount = (layout: unknown) => ({ rowCount: layout === fixedHeightLayout ? 24 : 100 })

/** Creates the rows for the layout of a profile, and for the number or the height of its rows. */
function layoutRows({ layout }: IndexOptionEntry): StyleRow[] {
  const layoutOptions = [
    { value: 0, label: t('chart.sortByRow') },
    { value: fixedHeightLayout, label: t('chart.sortByPrice') },
  ]
  const rowCountUnit = Number(layout) === fixedHeightLayout ? 'points' : undefined
  return [
    row(t('chart.layoutType'), select('layout', layoutOptions, { linkedSettings: defaultRowCount })),
    row(t('chart.numberOfLayouts'), wholeNumberField('rowCount', 1, 3000, rowCountUnit)),
  ]
}

/**
 * The settings of all volume profiles: anchored, periodic, by session, and of the visible bars. Each of them shows only
 * those settings that its factory settings contain.
 */
export const profilesAAVP: IndicatorPanel = {
  option: (settings) => {
    const hasSetting = (name: string) => name in settings
    return [
      group(
        t('chart.inputs'),
        hasSetting('timeType') && row(t('chart.plottingTimeSlots'), select('timeType', calendarPeriodOptions())),
        hasSetting('periodLength') && row(t('chart.drawingLength'), wholeNumberField('periodLength', 1, 1000)),
        ...(hasSetting('startTime') ? sessionRows(settings) : []),
        ...(hasSetting('layout') ? layoutRows(settings) : []),
        row(t('chart.valueArea'), wholeNumberField('volumnPoint', 0, 100, '%')),
        row(t('chart.areaWidth'), wholeNumberField('width', 1, 100, '%')),
      ),
      hasSetting('extendPOC') && extensionGroup(''),
    ]
  },
  styleList: () => [
    group(
      t('chart.style'),
      ...lineNames.map((lineName) => valueLineRow(lineName)),
      checkboxRow('showNum', t('chart.numericText'), colourPicker('fontColor')),
      row(t('chart.valueArea'), colourPicker('valueAreaColor')),
      row(t('chart.disValueArea'), colourPicker('disValueAreaColor')),
      row(t('chart.background'), colourPicker('bgFillColor')),
    ),
  ],
}

/** The options for days, weeks and months. */
const daysToMonths = PeriodList.slice(0, 3)

export const profilesTPO: IndicatorPanel = {
  option: ({ TPOHeightType }) => [
    group(
      t('chart.inputs'),
      row(
        t('chart.drawingPeriod'),
        wholeNumberField('periodLength', 1, 1000),
        select('period', translateOptions(daysToMonths)),
      ),
      row(
        t('chart.TPO_blockSize'),
        select('TPOWidth', [
          { value: 5, label: '5m' },
          { value: 15, label: '15m' },
          { value: 30, label: '30m' },
          { value: 60, label: '1h' },
          { value: 240, label: '4h' },
        ]),
      ),
      row(
        t('chart.TPO_rowsSize'),
        select('TPOHeightType', [
          { value: 'Auto', label: 'Auto' },
          { value: 'Manual', label: 'Manual' },
        ]),
        TPOHeightType === 'Manual' && wholeNumberField('TPOHeight', 1, 1000, 'points'),
      ),
      row(`${t('chart.IBR')} (IBR)`, wholeNumberField('IBR', 0, 1000)),
      row(t('chart.valueArea'), wholeNumberField('volumnPoint', 0, 100, '%')),
      row(
        t('chart.displayMode'),
        optionButtons('expand', [
          { value: true, label: t('chart.expand') },
          { value: false, label: t('chart.fold') },
        ]),
      ),
      row(
        t('chart.vPChart'),
        optionButtons('vpDirection', [
          { value: 'none', label: t('chart.notShow') },
          { value: 'left', label: t('chart.showRight') },
          { value: 'right', label: t('chart.showLeft') },
        ]),
      ),
    ),
    extensionGroup(' (TPO)'),
    extensionGroup(' (VP)', 'vp.'),
  ],
  styleList: () => [
    group(
      'TPO',
      row(t('chart.TPO_bgs'), ...[0, 1, 2, 3].map((i) => colourPicker(`blockBg.${i}`))),
      checkboxRow('showBlock', t('chart.TPO_blocks')),
      checkboxRow('showText', t('chart.TPO_Letters')),
      row(t('chart.TPO_nonValueArea'), opacitySlider('unValueAreaOpacity')),
      checkboxRow('showPOC', 'TPO POC', colourPicker('pocBg')),
      valueLineRow('VAH', 'TPO '),
      valueLineRow('VAL', 'TPO '),
      checkboxRow('showMid', t('chart.TPO_mid')),
      checkboxRow('showOpen', t('chart.TPO_initialPrice')),
      checkboxRow('showClose', t('chart.TPO_finalPrice')),
    ),
    group(
      t('chart.vPChart'),
      checkboxRow('vp.showNum', t('chart.VP_text'), colourPicker('vp.fontColor')),
      row(t('chart.VP_valueArea'), colourPicker('vp.valueAreaColor')),
      row(t('chart.VP_nonValueArea'), colourPicker('vp.disValueAreaColor')),
      ...lineNames.map((lineName) => valueLineRow(lineName, 'VP ', 'vp.')),
    ),
  ],
}
