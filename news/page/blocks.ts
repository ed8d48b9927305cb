/** Shows the blocks that articles and opinions have in common. Each function replaces the content of its block. */
import { div, el, fill, findBlock, setVisible, span } from './dom'
import { fitArticle } from './fit'
import { ENGLISH, langeuageText, mhost } from './languages'
import { articleMarkup, titleMarkup } from './markup'
import { completeImageUrls, prepareImages, prepareVideos, wrapImages } from './media'
import { buildParts } from './parts'
import type { NewsAuthor, NewsDetail, Picture, TopicColumn } from './record'
import { page } from './state'
import type { NewsTexts } from './texts'
import { timeAgo } from './time'

export type TextLookup = (key: keyof NewsTexts) => string

/** Returns a function that finds the text of a label, by default in the language of the last render. */
export function textLookup(langId = page.langId ?? ENGLISH): TextLookup {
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
    fill(block, div('resourcetime', timeRow()), div('author_tow', ...authors))
  } else if (authors[0]) {
    fill(block, div('resourcetime', authors[0], div('analyst_one', timeRow())))
  } else {
    fill(block, source === undefined ? timeRow() : timeRow(span('resource_name', source)))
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

export function showTopics(topics: TopicColumn[] | null | undefined, text: TextLookup): void {
  const boxes = buildParts(topics, ({ id, headImage, authorName }) =>
    div(
      'opinion_box',
      div('img_box', avatarImage(headImage)),
      el('h3', 'topic_title', {}, authorName),
      el('div', 'go_topic', { 'data-id': id, role: 'button' }, text('uilib_look_over')),
    ),
  )
  fill(findBlock('opinions')!, boxes.length > 0 && div('opinion_boxs', ...boxes))
}

export function showTitle(title: string | undefined): void {
  findBlock('news_title')!.innerHTML = titleMarkup(String(title || '--'))
}

export function showSummary(summary: unknown, text: TextLookup): void {
  const block = findBlock('abstract')!
  const isText = typeof summary === 'string' && summary !== ''
  fill(block.querySelector('.abstract_name')!, text('news_new_summary'))
  fill(block.querySelector('.abstract_text')!, isText && articleMarkup(summary))
  setVisible(block, isText)
}

export function showBody(content: string | undefined): void {
  const body = findBlock('news_details')!
  fill(body, div('', articleMarkup(wrapImages(String(content ?? '')))))
  completeImageUrls(body)
  prepareImages(body)
  prepareVideos(body)
  fitArticle()
}

export function showRisk(text: TextLookup): void {
  const year = String(new Date().getFullYear())
  fill(
    findBlock('risk_box')!,
    div(
      'risk_tips',
      el('p', 'risk_ltd', {}, text('tl_common_ltd_text').replace('%s%', year)),
      el('p', 'risk_source', {}, text('tl_common_vn_source_text')),
      el('p', 'risk_title', {}, text('news_risk_title')),
      el('p', 'risk_text', {}, text('news_risk_text')),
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
  const text = textLookup(langId)
  const path = segments.filter((segment) => segment !== undefined && segment !== null && segment !== '')
  const button = (className: string, icon: string, label: string, attributes = {}) =>
    el('div', `btn_type ${className}`, { ...attributes, role: 'button' }, el('i', `iconfont ${icon}`), label)
  fill(
    findBlock('btn_box')!,
    button('btn_font_size', 'icon-tl_size', text('news_detail_font_size')),
    button('shear_btapp', 'icon-tl_shear', text('common_share'), {
      'data-title': news.title,
      'data-href': [mhost(langId), ...path].join('/'),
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
    if (block) fill(block)
  }
  setVisible(findBlock('abstract')!, false)
}
