/** Shows the blocks that articles and opinions have in common. Each function replaces the content of its block. */
import { div, el, findBlock, setChildren, setVisible, span } from './dom'
import { fitArticle } from './fit'
import { ENGLISH, langeuageText, mhost } from './languages'
import { escapeTitle, sanitizeArticle } from './markup'
import { prepareImages, prepareVideos, wrapImages } from './media'
import { buildParts } from './parts'
import type { NewsAuthor, NewsDetail, Picture, TopicColumn } from './record'
import { page } from './state'
import type { NewsTexts } from './texts'
import { timeAgo } from './time'

export type TextLookup = (key: keyof NewsTexts) => string

/** Returns a function that finds the text of a label, by default in the language of the last render. */
export function createTextLookup(langId = page.langId ?? ENGLISH): TextLookup {
  return (key) => langeuageText[key][langId] ?? langeuageText[key][ENGLISH]!
}

/**
 * Shows the authors and the time of publication. If there is no author, shows `source` before the time. `badge` always
 * follows the time.
 */
export function showAuthorsAndTime(news: NewsDetail, langId: number, source?: string, badge?: HTMLElement): void {
  const block = findBlock('other_infor')!
  const authors = buildParts(news.authorList, authorEntry)
  const timeRow = (...leading: HTMLElement[]) =>
    div('time_source', ...leading, span('time', Number(news.pubTime) ? timeAgo(news.pubTime!, langId) : '--'), badge)
  for (const author of authors) author.classList.add(authors.length > 1 ? 'author_type' : 'author_one')
  if (authors.length > 1) {
    setChildren(block, div('resourcetime', timeRow()), div('author_tow', ...authors))
  } else if (authors[0]) {
    setChildren(block, div('resourcetime', authors[0], div('analyst_one', timeRow())))
  } else {
    setChildren(block, source === undefined ? timeRow() : timeRow(span('resource_name', source)))
  }
}

const emptyPicture = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>'

/**
 * Builds the picture of an author or a topic. A missing picture leaves an empty space, without the browser's icon for
 * broken images.
 */
function avatarImage(picture: Picture | undefined): HTMLImageElement {
  const image = el('img', '', { src: picture?.url || emptyPicture, alt: '' })
  image.addEventListener('error', () => image.setAttribute('src', emptyPicture), { once: true })
  return image
}

const authorEntry = ({ id, authorType, headImage, authorName }: NewsAuthor) =>
  el(
    'div',
    'author_bts',
    { 'data-id': id, 'data-type': authorType },
    avatarImage(headImage),
    span('resource', authorName),
  )

export function showTopics(topics: TopicColumn[] | null | undefined, textOf: TextLookup): void {
  const boxes = buildParts(topics, ({ id, headImage, authorName }) =>
    div(
      'opinion_box',
      div('img_box', avatarImage(headImage)),
      el('h3', 'topic_title', {}, authorName),
      el('div', 'go_topic', { 'data-id': id, role: 'button' }, textOf('uilib_look_over')),
    ),
  )
  setChildren(findBlock('opinions')!, boxes.length > 0 && div('opinion_boxs', ...boxes))
}

export function showTitle(title: string | undefined): void {
  findBlock('news_title')!.innerHTML = escapeTitle(String(title || '--'))
}

export function showSummary(summary: unknown, textOf: TextLookup): void {
  const block = findBlock('abstract')!
  const hasSummary = typeof summary === 'string' && summary !== ''
  setChildren(block.querySelector('.abstract_name')!, textOf('news_new_summary'))
  setChildren(block.querySelector('.abstract_text')!, hasSummary && sanitizeArticle(summary))
  setVisible(block, hasSummary)
}

export function showBody(content: string | undefined): void {
  const body = findBlock('news_details')!
  setChildren(body, div('', sanitizeArticle(wrapImages(String(content ?? '')))))
  prepareImages(body)
  prepareVideos(body)
  fitArticle()
}

export function showRisk(textOf: TextLookup): void {
  const year = String(new Date().getFullYear())
  setChildren(
    findBlock('risk_box')!,
    div(
      'risk_tips',
      el('p', 'risk_ltd', {}, textOf('tl_common_ltd_text').replace('%s%', year)),
      el('p', 'risk_source', {}, textOf('tl_common_vn_source_text')),
      el('p', 'risk_title', {}, textOf('news_risk_title')),
      el('p', 'risk_text', {}, textOf('news_risk_text')),
    ),
  )
}

/**
 * Returns the URL of the picture for shared articles without a picture of their own. The `image_src` link of the page
 * names it.
 * Returns undefined on a page from a local file, because others couldn't open the URL. The host then shows its own
 * picture.
 */
function defaultPictureUrl(): string | undefined {
  const url = document.querySelector<HTMLLinkElement>('link[rel="image_src"]')?.href
  return url?.startsWith('http') ? url : undefined
}

/**
 * `segments` are the parts of the share link: the path of the page, the id of the article, and the parts that the host
 * adds.
 */
export function showButtons(news: NewsDetail, langId: number, segments: (string | number | undefined)[]): void {
  const textOf = createTextLookup(langId)
  const urlParts = segments.filter((segment) => segment !== undefined && segment !== null && segment !== '')
  const createButton = (className: string, icon: string, label: string, attributes = {}) =>
    el('div', `btn_type ${className}`, { ...attributes, role: 'button' }, el('i', `iconfont ${icon}`), label)
  setChildren(
    findBlock('btn_box')!,
    createButton('btn_font_size', 'icon-tl_size', textOf('news_detail_font_size')),
    createButton('shear_btapp', 'icon-tl_shear', textOf('common_share'), {
      'data-title': news.title,
      'data-href': [mhost(langId), ...urlParts].join('/'),
      'data-pic': news.imageInfoModel?.url || defaultPictureUrl(),
      'data-brief': news.brief,
    }),
  )
}

const blockNames = [
  ...['news_title', 'other_infor', 'opinions', 'stock_box_app', 'news_details', 'calendar_app'],
  ...['news_qua_box_app', 'risk_box', 'btn_box'],
]

/** Empties all blocks, so that a block that can't be shown doesn't keep the content of an earlier article. */
export function clearBlocks(): void {
  for (const name of blockNames) {
    const block = findBlock(name)
    if (block) setChildren(block)
  }
  setVisible(findBlock('abstract')!, false)
}
