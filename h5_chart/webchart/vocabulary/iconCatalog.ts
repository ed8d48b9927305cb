/**
 * The pictures that the icon tool puts on charts, in three groups: emoji, stickers and icons of one colour. The app's picker
 * shows the catalogue; drawings hold the keys. The files lie in `chartEmoji/`, in one folder with everything else on an iPhone.
 */
import { emojiRows } from './iconRows/emoji'
import { iconRows } from './iconRows/icons'
import { stickerRows } from './iconRows/stickers'
import { webchart_emoji_base_url } from './platform'

export interface IconItem {
  label: string
  key: string
  /** An emoji's file, or the text of an icon's document. */
  svg?: string
  /** Of an icon, in a square of 36 units. */
  outline?: string
  /** "gif" for stickers that move. */
  type?: string
  /** Of a sticker: px of a frame, and the file that shows it. */
  width?: number
  height?: number
  src?: string
  /** Of a moving sticker: the number of its frames, and the file with all of them side by side. */
  steps?: number
  longImg?: string
}

interface IconCategory {
  label: string
  /** Translation key of the heading. */
  labelLang: string
  /** The picker's name for the section. */
  type: string
  svg?: string
  list: IconItem[]
}

export interface IconGroup {
  type: number
  /** px on the chart. */
  size: number
  canChangeColor: 0 | 1
  color?: string
  /** In the order in which they are shown; "used" is the picker's to fill. */
  types: Record<string, IconCategory>
}

interface IconCatalog {
  isRtl: boolean
  /** Of the recent pictures in the browser's storage. */
  storageKey: string
  tabs: { label: string; labelLang: string; type: number }[]
  emotes: IconGroup
  stickers: IconGroup
  icons: IconGroup
}

type Heading = readonly [key: string, label: string, text: string, type: string]

const emoteHeadings: readonly Heading[] = [
  ['smiling_face_portrait', '笑脸和人像', 'faceAvator', 'simele'],
  ['animals_and_nature', '动物和自然', 'animalNature', 'animals'],
  ['food_and_drink', '食物和饮料', 'foodDrink', 'food'],
  ['activity', '活动', 'activity', 'activity'],
  ['trade_address', '旅游和地点', 'tradeAndAddress', 'trade'],
  ['goods', '物品', 'goods', 'goods'],
  ['symbel', '符号', 'symbel', 'symbel'],
  ['flag', '旗帜', 'flag', 'flag'],
]
const stickerHeadings: readonly Heading[] = [
  ['three_english', 'Gandry', 'gandry', 'three_english'],
  ['tobrin', 'Tobrin', 'tobrin', 'tobrin'],
  ['xiaozhuan', '小篆', 'xiaozhuan', 'xiaozhuan'],
  ['pellumo', 'Pellumo', 'pellumo', 'pellumo'],
]
const iconHeadings: readonly Heading[] = [
  ['gesture_and_face', '手势和笑脸', 'gestureAndface', 'gesture_and_face'],
  ['data_and_chart', '数据和图表', 'dataAndchart', 'data_and_chart'],
  ['symbol_and_flag', '符号和旗帜', 'symbolAndflag', 'symbol_and_flag'],
]

/** The key of a picture begins with its group and category, also where its own begins with them already. */
const keyIn = (group: string, category: string, key: string): string => `${group}_${category}_${key}`
const fileOf = (name: string): string => `${webchart_emoji_base_url}${name}.svg`

function emojiOf(category: string): IconItem[] {
  const rows = emojiRows[category].trim().split('\n')
  return rows.map((row) => {
    const [key, file, ...label] = row.split(' ')
    return { label: label.join(' '), key: keyIn('emotes', category, key), svg: fileOf(file) }
  })
}

function stickersOf(category: string): IconItem[] {
  return stickerRows[category].map(([key, label, steps]) => {
    const file = stickerFile(category, key)
    const item = { label, width: 480, height: 480, key: keyIn('stickers', category, key), src: fileOf(file) }
    return steps ? { ...item, type: 'gif', steps, longImg: fileOf(`${file}_frames`) } : item
  })
}

/** "sticker_tobrin_sad"; the stored keys name the set in two ways. */
const stickerFile = (category: string, key: string): string =>
  `sticker_${category}_${key.replace(/^stickers_(column_)?/, '').slice(category.length + 1)}`.toLowerCase()

function iconsOf(category: string): IconItem[] {
  return iconRows[category].map(([key, outline]) => ({
    label: '',
    key: keyIn('icons', category, key),
    outline,
    svg:
      '<svg xmlns="http://www.w3.org/2000/svg" width="36" height="36" viewBox="0 0 36 36">' +
      `<path fill="currentColor" d="${outline}"/></svg>`,
  }))
}

function categories(
  group: string,
  headings: readonly Heading[],
  listOf: (category: string) => IconItem[],
  pictureOf: (category: string, list: readonly IconItem[]) => string | undefined,
): Record<string, IconCategory> {
  const used = { label: '最近使用', labelLang: 'chart.nearUse', type: `${group}_column_time`, list: [] }
  const others = headings.map(([key, label, text, type]) => {
    const list = listOf(key)
    const prefix = group === 'icons' ? 'icons_' : `${group}_column_`
    return [key, { label, labelLang: `chart.${text}`, type: prefix + type, svg: pictureOf(key, list), list }]
  })
  return { used, ...Object.fromEntries(others) }
}

/** A new catalogue with every call: the picker fills the lists of recent pictures in its own. */
export function wbchart_tools_icon_model_option(): IconCatalog {
  const noPicture = () => ''
  const pictureOfSet = (category: string, list: readonly IconItem[]) =>
    list[0].steps ? fileOf(`stickers_${category}`) : list[0].src
  return {
    isRtl: false,
    storageKey: '_WEB_CHART_ICON_KEY',
    tabs: [
      { label: '表情符号', labelLang: 'chart.emoji', type: 1 },
      { label: '贴纸', labelLang: 'chart.paster', type: 2 },
      { label: '图标', labelLang: 'chart.type_icon', type: 3 },
    ],
    emotes: { type: 1, size: 40, canChangeColor: 0, types: categories('emotes', emoteHeadings, emojiOf, noPicture) },
    stickers: {
      type: 2,
      size: 120,
      canChangeColor: 0,
      types: categories('stickers', stickerHeadings, stickersOf, pictureOfSet),
    },
    icons: {
      type: 3,
      size: 48,
      canChangeColor: 1,
      color: '#131722',
      types: categories('icons', iconHeadings, iconsOf, noPicture),
    },
  }
}
