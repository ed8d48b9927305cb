/**
 * Catalogue of the pictures for the icon tool: emoji, stickers and single-colour icons. The page's picker shows
 * it, and drawings store the keys. The files are in `chartEmoji/`. In an iPhone app, they are in the same
 * folder as all other files.
 */
import { emojiRows } from './iconRows/emoji'
import { iconRows } from './iconRows/icons'
import { stickerRows } from './iconRows/stickers'
import { webchart_emoji_base_url } from './platform'

export interface IconItem {
  label: string
  key: string
  /** The file of an emoji, or the SVG text of an icon. */
  svg?: string
  /** Icons only: the outline, in a square of 36 units. */
  outline?: string
  /** "gif" for animated stickers. */
  type?: string
  /** Stickers only: the width of a frame in px, and the file. */
  width?: number
  height?: number
  src?: string
  /** Animated stickers only: the number of frames, and the file with all frames side by side. */
  steps?: number
  longImg?: string
}

interface IconCategory {
  label: string
  /** Text key of the heading. */
  labelLang: string
  /** Name of the section in the picker. */
  type: string
  svg?: string
  list: IconItem[]
}

export interface IconGroup {
  type: number
  /** Initial size on the chart in px. */
  size: number
  canChangeColor: 0 | 1
  color?: string
  /** Categories in the order of the picker. The picker fills "used" with recent pictures. */
  types: Record<string, IconCategory>
}

interface IconCatalog {
  isRtl: boolean
  /** Storage key of the recent pictures. */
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

/** Returns the stored key of a picture: its group, category and own key, even if the own key already contains them. */
const pictureKey = (group: string, category: string, key: string): string => `${group}_${category}_${key}`
const svgUrl = (name: string): string => `${webchart_emoji_base_url}${name}.svg`

function emojiOf(category: string): IconItem[] {
  const rows = emojiRows[category].trim().split('\n')
  return rows.map((row) => {
    const [key, fileName, ...label] = row.split(' ')
    return { label: label.join(' '), key: pictureKey('emotes', category, key), svg: svgUrl(fileName) }
  })
}

function stickersOf(category: string): IconItem[] {
  return stickerRows[category].map(([key, label, frameCount]) => {
    const fileName = stickerFile(category, key)
    const item = { label, width: 480, height: 480, key: pictureKey('stickers', category, key), src: svgUrl(fileName) }
    return frameCount ? { ...item, type: 'gif', steps: frameCount, longImg: svgUrl(`${fileName}_frames`) } : item
  })
}

/**
 * Returns the file name of a sticker without its ending: "sticker_tobrin_sad" for the key "stickers_column_tobrin_sad".
 * Some keys lack "column_".
 */
const stickerFile = (category: string, key: string): string =>
  `sticker_${category}_${key.replace(/^stickers_(column_)?/, '').slice(category.length + 1)}`.toLowerCase()

function iconsOf(category: string): IconItem[] {
  return iconRows[category].map(([key, outline]) => ({
    label: '',
    key: pictureKey('icons', category, key),
    outline,
    svg:
      '<svg xmlns="http://www.w3.org/2000/svg" width="36" height="36" viewBox="0 0 36 36">' +
      `<path fill="currentColor" d="${outline}"/></svg>`,
  }))
}

function categoriesOf(
  group: string,
  headings: readonly Heading[],
  itemsOf: (category: string) => IconItem[],
  pictureOf: (category: string, list: readonly IconItem[]) => string | undefined,
): Record<string, IconCategory> {
  const used = { label: '最近使用', labelLang: 'chart.nearUse', type: `${group}_column_time`, list: [] }
  const others = headings.map(([key, label, text, type]) => {
    const list = itemsOf(key)
    const prefix = group === 'icons' ? 'icons_' : `${group}_column_`
    return [key, { label, labelLang: `chart.${text}`, type: prefix + type, svg: pictureOf(key, list), list }]
  })
  return { used, ...Object.fromEntries(others) }
}

/** Creates a new catalogue for each caller, because the picker adds recent pictures to its own. */
export function wbchart_tools_icon_model_option(): IconCatalog {
  const noPicture = () => ''
  const stickerSetPicture = (category: string, list: readonly IconItem[]) =>
    list[0].steps ? svgUrl(`stickers_${category}`) : list[0].src
  return {
    isRtl: false,
    storageKey: '_WEB_CHART_ICON_KEY',
    tabs: [
      { label: '表情符号', labelLang: 'chart.emoji', type: 1 },
      { label: '贴纸', labelLang: 'chart.paster', type: 2 },
      { label: '图标', labelLang: 'chart.type_icon', type: 3 },
    ],
    emotes: { type: 1, size: 40, canChangeColor: 0, types: categoriesOf('emotes', emoteHeadings, emojiOf, noPicture) },
    stickers: {
      type: 2,
      size: 120,
      canChangeColor: 0,
      types: categoriesOf('stickers', stickerHeadings, stickersOf, stickerSetPicture),
    },
    icons: {
      type: 3,
      size: 48,
      canChangeColor: 1,
      color: '#131722',
      types: categoriesOf('icons', iconHeadings, iconsOf, noPicture),
    },
  }
}
