/** The settings of volume profiles and market profiles: what they count, and how that looks. */
import { PeriodList } from '../../../webchart/engine'
import {
  choice,
  colour,
  dashes,
  group,
  opacity,
  row,
  type StyleRow,
  select,
  ticked,
  wholeNumber,
  width,
} from '../../drawing/styleRows'
import { t } from '../../locales/translator'
import { utcOffsetOptions } from '../../tables/utcOffsets'
import { choicesOf } from '../translateOptions'
import type { IndicatorPanel } from './panel'

const quarter = 15
/** "00:00" to "24:00" */
const sessionTimes = () =>
  Array.from({ length: (24 * 60) / quarter + 1 }, (_, i) => {
    const minutes = i * quarter
    const value = [Math.floor(minutes / 60), minutes % 60].map((part) => String(part).padStart(2, '0')).join(':')
    return { value, label: value }
  })

/** Calendar units: some languages have other words for those that are counted. */
const anchorPeriods = () => [
  { value: 2, label: t('chart.nowDay') },
  { value: 3, label: t('chart.nowWeek') },
  { value: 4, label: t('chart.nowMonth') },
  { value: 5, label: t('chart.nowSeason') },
  { value: 6, label: t('chart.nowYear') },
]

const edges = ['VAH', 'VAL', 'POC'] as const
/** The lines of the value area and of the busiest price; `own` names the part of the settings they stand in. */
const valueLines = (name: string, own = ''): StyleRow[] =>
  edges.map((edge) => {
    const path = `${own}${edge.toLowerCase()}Line`
    return ticked(
      `${own}show${edge}`,
      `${name}${edge}`,
      colour(`${path}Color`),
      width(`${path}Width`),
      dashes(`${path}Style`),
    )
  })
const extensions = (name: string, own = '') =>
  group(`${t('chart.extendRight')}${name}`, ...edges.map((edge) => ticked(`${own}extend${edge}`, edge)))

/** Anchored, periodic, by session, or of the visible bars: each has the settings that its defaults name. */
export const profilesAAVP: IndicatorPanel = {
  option: (settings) => {
    const has = (name: string) => name in settings
    const isByPrice = Number(settings.layout) === 1
    const times = sessionTimes()
    return [
      group(
        t('chart.inputs'),
        ...(has('timeType') ? [row(t('chart.plottingTimeSlots'), select('timeType', anchorPeriods()))] : []),
        ...(has('periodLength') ? [row(t('chart.drawingLength'), wholeNumber('periodLength', 1, 1000))] : []),
        ...(has('startTime')
          ? [
              row(
                t('chart.tradeTimeRange'),
                select(
                  'startTime',
                  times.filter(({ value }) => value < String(settings.endTime)),
                ),
                select(
                  'endTime',
                  times.filter(({ value }) => value > String(settings.startTime)),
                ),
              ),
              row(
                t('chart.timeZoneSelection'),
                select(
                  'utc',
                  utcOffsetOptions.map(({ value, text }) => ({ value, label: text })),
                ),
              ),
            ]
          : []),
        ...(has('layout')
          ? [
              row(t('chart.layoutType'), {
                ...select('layout', [
                  { value: 0, label: t('chart.sortByRow') },
                  { value: 1, label: t('chart.sortByPrice') },
                ]),
                // A number of rows is no height of a row.
                sets: (layout) => ({ rowCount: layout === 1 ? 24 : 100 }),
              }),
              row(t('chart.numberOfLayouts'), wholeNumber('rowCount', 1, 3000, isByPrice ? 'points' : undefined)),
            ]
          : []),
        row(t('chart.valueArea'), wholeNumber('volumnPoint', 0, 100, '%')),
        row(t('chart.areaWidth'), wholeNumber('width', 1, 100, '%')),
      ),
      ...(has('extendPOC') ? [extensions('')] : []),
    ]
  },
  styleList: () => [
    group(
      t('chart.style'),
      ...valueLines(''),
      ticked('showNum', t('chart.numericText'), colour('fontColor')),
      row(t('chart.valueArea'), colour('valueAreaColor')),
      row(t('chart.disValueArea'), colour('disValueAreaColor')),
      row(t('chart.background'), colour('bgFillColor')),
    ),
  ],
}

export const profilesTPO: IndicatorPanel = {
  option: ({ TPOHeightType }) => [
    group(
      t('chart.inputs'),
      row(
        t('chart.drawingPeriod'),
        wholeNumber('periodLength', 1, 1000),
        select('period', choicesOf(PeriodList).slice(0, 3)),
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
        ...(TPOHeightType === 'Manual' ? [wholeNumber('TPOHeight', 1, 1000, 'points')] : []),
      ),
      row(`${t('chart.IBR')} (IBR)`, wholeNumber('IBR', 0, 1000)),
      row(t('chart.valueArea'), wholeNumber('volumnPoint', 0, 100, '%')),
      row(
        t('chart.displayMode'),
        choice('expand', [
          { value: true, label: t('chart.expand') },
          { value: false, label: t('chart.fold') },
        ]),
      ),
      row(
        t('chart.vPChart'),
        choice('vpDirection', [
          { value: 'none', label: t('chart.notShow') },
          { value: 'left', label: t('chart.showRight') },
          { value: 'right', label: t('chart.showLeft') },
        ]),
      ),
    ),
    extensions(' (TPO)'),
    extensions(' (VP)', 'vp.'),
  ],
  styleList: () => [
    group(
      'TPO',
      row(t('chart.TPO_bgs'), ...[0, 1, 2, 3].map((i) => colour(`blockBg.${i}`))),
      ticked('showBlock', t('chart.TPO_blocks')),
      ticked('showText', t('chart.TPO_Letters')),
      row(t('chart.TPO_nonValueArea'), opacity('unValueAreaOpacity')),
      ticked('showPOC', 'TPO POC', colour('pocBg')),
      ...valueLines('TPO ').slice(0, 2),
      ticked('showMid', t('chart.TPO_mid')),
      ticked('showOpen', t('chart.TPO_initialPrice')),
      ticked('showClose', t('chart.TPO_finalPrice')),
    ),
    group(
      t('chart.vPChart'),
      ticked('vp.showNum', t('chart.VP_text'), colour('vp.fontColor')),
      row(t('chart.VP_valueArea'), colour('vp.valueAreaColor')),
      row(t('chart.VP_nonValueArea'), colour('vp.disValueAreaColor')),
      ...valueLines('VP ', 'vp.'),
    ),
  ],
}
