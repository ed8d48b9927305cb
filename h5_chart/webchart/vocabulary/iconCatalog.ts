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

/** A category of the picker, with its key in the tables of pictures. The other values are those of `IconCategory`. */
type Heading = readonly [key: string, label: string, labelLang: string, type: string]

const emoteHeadings: readonly Heading[] = [
  ['smiling_face_portrait', '笑脸和人像', 'chart.faceAvator', 'emotes_column_simele'],
  ['animals_and_nature', '动物和自然', 'chart.animalNature', 'emotes_column_animals'],
  ['food_and_drink', '食物和饮料', 'chart.foodDrink', 'emotes_column_food'],
  ['activity', '活动', 'chart.activity', 'emotes_column_activity'],
  ['trade_address', '旅游和地点', 'chart.tradeAndAddress', 'emotes_column_trade'],
  ['goods', '物品', 'chart.goods', 'emotes_column_goods'],
  ['symbel', '符号', 'chart.symbel', 'emotes_column_symbel'],
  ['flag', '旗帜', 'chart.flag', 'emotes_column_flag'],
]
const stickerHeadings: readonly Heading[] = [
  ['three_english', 'Gandry', 'chart.gandry', 'stickers_column_three_english'],
  ['tobrin', 'Tobrin', 'chart.tobrin', 'stickers_column_tobrin'],
  ['xiaozhuan', '小篆', 'chart.xiaozhuan', 'stickers_column_xiaozhuan'],
  ['pellumo', 'Pellumo', 'chart.pellumo', 'stickers_column_pellumo'],
]
const iconHeadings: readonly Heading[] = [
  ['gesture_and_face', '手势和笑脸', 'chart.gestureAndface', 'icons_gesture_and_face'],
  ['data_and_chart', '数据和图表', 'chart.dataAndchart', 'icons_data_and_chart'],
  ['symbol_and_flag', '符号和旗帜', 'chart.symbolAndflag', 'icons_symbol_and_flag'],
]

/** Returns the stored key of a picture: its group, category and own key, even if the own key already contains them. */
const pictureKey = (group: string, category: string, key: string): string => `${group}_${category}_${key}`
const svgUrl = (name: string): string => `${webchart_emoji_base_url}${name}.svg`

const linesOf = (text: string): string[] => text.trim().split('\n')

function emojiOf(category: string): IconItem[] {
  return linesOf(emojiRows[category]).map((line) => {
    const [key, fileName, ...labelWords] = line.split(' ')
    return { label: labelWords.join(' '), key: pictureKey('emotes', category, key), svg: svgUrl(fileName) }
  })
}

function stickersOf(category: string): IconItem[] {
  return stickerRows[category].map(([key, label, frameCount]) => {
    const fileName = stickerFile(key)
    const item = { label, width: 480, height: 480, key: pictureKey('stickers', category, key), src: svgUrl(fileName) }
    return frameCount ? { ...item, type: 'gif', steps: frameCount, longImg: svgUrl(`${fileName}_frames`) } : item
  })
}

/** Returns the file name of a sticker without its ending: "sticker_tobrin_sad" for "stickers_column_tobrin_sad". */
const stickerFile = (key: string): string => key.replace(/^stickers_(column_)?/, 'sticker_').toLowerCase()

function iconsOf(category: string): IconItem[] {
  return linesOf(iconRows[category]).map((line) => {
    const [key, ...outlineWords] = line.split(' ')
    const outline = outlineWords.join(' ')
    const svg =
      '<svg xmlns="http://www.w3.org/2000/svg" width="36" height="36" viewBox="0 0 36 36">' +
      `<path fill="currentColor" d="${outline}"/></svg>`
    return { label: '', key: pictureKey('icons', category, key), outline, svg }
  })
}

/** Returns the categories of a group. `pictureOf` returns the picture that represents a category in the picker. */
function categoriesOf(
  group: string,
  headings: readonly Heading[],
  itemsOf: (category: string) => IconItem[],
  pictureOf: (category: string, list: readonly IconItem[]) => string | undefined = () => '',
): Record<string, IconCategory> {
  const categories: Record<string, IconCategory> = {
    // The picker adds the pictures that were used recently.
    used: { label: '最近使用', labelLang: 'chart.nearUse', type: `${group}_column_time`, list: [] },
  }
  for (const [key, label, labelLang, type] of headings) {
    const list = itemsOf(key)
    categories[key] = { label, labelLang, type, svg: pictureOf(key, list), list }
  }
  return categories
}

const stickerSetPicture = (category: string, [firstSticker]: readonly IconItem[]): string | undefined =>
  firstSticker.steps ? svgUrl(`stickers_${category}`) : firstSticker.src

/** Creates a new catalogue for each caller, because the picker adds recent pictures to its own. */
export const wbchart_tools_icon_model_option = (): IconCatalog => ({
  isRtl: false,
  storageKey: '_WEB_CHART_ICON_KEY',
  tabs: [
    { label: '表情符号', labelLang: 'chart.emoji', type: 1 },
    { label: '贴纸', labelLang: 'chart.paster', type: 2 },
    { label: '图标', labelLang: 'chart.type_icon', type: 3 },
  ],
  emotes: { type: 1, size: 40, canChangeColor: 0, types: categoriesOf('emotes', emoteHeadings, emojiOf) },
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
    types: categoriesOf('icons', iconHeadings, iconsOf),
  },
})
