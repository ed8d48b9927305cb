/** The blocks that an article and an opinion have in common. Each rewrites its place in the page's frame. */
import { div, el, fill, frameBlock, show, span } from './dom'
import { fitArticle } from './fit'
import { ENGLISH, langeuageText, mhost } from './languages'
import { articleMarkup, titleMarkup } from './markup'
import { boxImages, completeAddresses, prepareImages, prepareVideos } from './media'
import { partsFrom } from './parts'
import type { NewsAuthor, NewsDetail, Picture, TopicColumn } from './record'
import { page } from './state'
import type { NewsTexts } from './texts'
import { timeAgo } from './time'

export type Text = (key: keyof NewsTexts) => string

/** The labels of a language, or of the last render's. */
export function textsIn(langId = page.langId ?? ENGLISH): Text {
  return (key) => langeuageText[key][langId] ?? langeuageText[key][ENGLISH]!
}

/** `source` stands before the time where an article has no author, `badge` after the time. */
export function showPublication(news: NewsDetail, langId: number, source?: string, badge?: HTMLElement): void {
  const place = frameBlock('other_infor')!
  const authors = partsFrom(news.authorList, authorEntry)
  const time = (...before: HTMLElement[]) =>
    div('time_source', ...before, span('time', Number(news.pubTime) ? timeAgo(news.pubTime!, langId) : '--'), badge)
  for (const author of authors) author.classList.add(authors.length > 1 ? 'author_type' : 'author_one')
  if (authors.length > 1) {
    fill(place, div('resourcetime', time()), div('author_tow', ...authors))
  } else if (authors[0]) {
    fill(place, div('resourcetime', authors[0], div('analyst_one', time())))
  } else {
    fill(place, source === undefined ? time() : time(span('resource_name', source)))
  }
}

const emptyPicture = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>'

/** A picture that is missing leaves its place plain, without the browser's sign for a broken image. */
function headPicture(picture: Picture | undefined): HTMLImageElement {
  const image = el('img', '', { src: picture?.url || emptyPicture, alt: '' })
  image.addEventListener('error', () => image.setAttribute('src', emptyPicture), { once: true })
  return image
}

const authorEntry = ({ id, authorType, headImage, authorName }: NewsAuthor) =>
  el(
    'div',
    'author_bts',
    { 'data-id': id, 'data-type': authorType },
    headPicture(headImage),
    span('resource', authorName),
  )

export function showTopics(topics: TopicColumn[] | null | undefined, text: Text): void {
  const boxes = partsFrom(topics, ({ id, headImage, authorName }) =>
    div(
      'opinion_box',
      div('img_box', headPicture(headImage)),
      el('h3', 'topic_title', {}, authorName),
      el('div', 'go_topic', { 'data-id': id, role: 'button' }, text('uilib_look_over')),
    ),
  )
  fill(frameBlock('opinions')!, boxes.length > 0 && div('opinion_boxs', ...boxes))
}

export function showTitle(title: string | undefined): void {
  frameBlock('news_title')!.innerHTML = titleMarkup(String(title || '--'))
}

export function showSummary(summary: unknown, text: Text): void {
  const block = frameBlock('abstract')!
  const isText = typeof summary === 'string' && summary !== ''
  fill(block.querySelector('.abstract_name')!, text('news_new_summary'))
  fill(block.querySelector('.abstract_text')!, isText && articleMarkup(summary))
  show(block, isText)
}

export function showBody(content: string | undefined): void {
  const body = frameBlock('news_details')!
  fill(body, div('', articleMarkup(boxImages(String(content ?? '')))))
  completeAddresses(body)
  prepareImages(body)
  prepareVideos(body)
  fitArticle()
}

export function showRisk(text: Text): void {
  const year = String(new Date().getFullYear())
  fill(
    frameBlock('risk_box')!,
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
 * The picture that a share shows when the article has none: the page file names it. On a page from a local file it has no
 * address that others could open, and the host shows its own.
 */
function defaultSharePicture(): string | undefined {
  const address = document.querySelector<HTMLLinkElement>('link[rel="image_src"]')?.href
  return address?.startsWith('http') ? address : undefined
}

/** `segments`: the page's own path, the article's id and what the host adds. */
export function showButtons(news: NewsDetail, langId: number, segments: (string | number | undefined)[]): void {
  const text = textsIn(langId)
  const path = segments.filter((segment) => segment !== undefined && segment !== null && segment !== '')
  const button = (className: string, icon: string, label: string, attributes = {}) =>
    el('div', `btn_type ${className}`, { ...attributes, role: 'button' }, el('i', `iconfont ${icon}`), label)
  fill(
    frameBlock('btn_box')!,
    button('btn_font_size', 'icon-tl_size', text('news_detail_font_size')),
    button('shear_btapp', 'icon-tl_shear', text('common_share'), {
      'data-title': news.title,
      'data-href': [mhost(langId), ...path].join('/'),
      'data-pic': news.imageInfoModel?.url || defaultSharePicture(),
      'data-brief': news.brief,
    }),
  )
}

const places = [
  ...['news_title', 'other_infor', 'opinions', 'stock_box_app', 'news_details', 'calendar_app'],
  ...['news_qua_box_app', 'risk_box', 'btn_box'],
]

/** Empties the frame, so that a block which is left out doesn't show what an earlier render put there. */
export function clearBlocks(): void {
  for (const name of places) {
    const place = frameBlock(name)
    if (place) fill(place)
  }
  show(frameBlock('abstract')!, false)
}
