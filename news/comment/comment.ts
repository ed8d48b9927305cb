/**
 * The comments of an article, for a web page that wants them: fetches a page of comments, shows them with their replies
 * and calls the page's hooks for answering and for more replies. It stands alone; the news pages do not load it.
 */
import DOMPurify from 'dompurify'
import { div, el, fill, onTap, span } from '../page/dom'
import { startPreview } from './preview'
import { toast } from './toast'

interface CommentUser {
  UserHead?: string
  NickName?: string
}

export interface CommentsModel {
  CommentId: number | string
  User: CommentUser
  /** An official account that speaks for the comment. */
  offAccount?: { offAccountLogo?: string; offAccountName?: string } | null
  Area?: string
  /** Mark-up with the emoji images of the comment service. */
  Content?: string
  ImageSet?: { Small: string }[] | null
  AddTime?: string
  ReplyList?: CommentsModel[] | null
  /** The service has more replies than `ReplyList`. */
  isMore?: boolean
  /** In a reply: whom it answers. */
  ToUser?: CommentUser | null
}

interface CommentRequest {
  customerService?: unknown
  type: string | number
  aid: string | number
  score: string | number
  replys: string | number
  pageIndex: number
  pageSize: number
}

interface CommentPage {
  PageDatas: CommentsModel[]
}

type IdHook = (commentId: number) => void

/** The last page that held comments. */
export let commentsData: CommentPage | undefined

export async function getData({ customerService, ...form }: CommentRequest): Promise<void> {
  const path = customerService ? '/Pub/Comment/GetPagedNoEntReply' : '/Pub/Comment/GetPagedHaveEntReply'
  const body = new URLSearchParams(Object.entries(form).map(([name, value]) => [name, String(value)]))
  try {
    const response = await fetch(path, { method: 'POST', body })
    if (!response.ok) throw new Error(`${path} answered ${response.status}`)
    const answer: { code?: string | number; bodyMessage?: string } | null = await response.json()
    if (!answer?.bodyMessage) return
    if (String(answer.code) !== '0') {
      toast('网络异常', 1500, 'bgbg')
      return
    }
    const page: CommentPage = JSON.parse(answer.bodyMessage)
    if (!page.PageDatas?.length) return
    commentsData = page
    new Comments({ commentPageData: page.PageDatas, dom: '#comments-details', replyFn() {}, moreReplyFn() {} })
  } catch (failure) {
    console.debug(failure)
  }
}

/** The scheme that an address has on a web page; none when no browser could read it. */
function schemeOf(address: string): string {
  try {
    return new URL(address, 'https://relative').protocol
  } catch {
    return ''
  }
}

/** Readers write comments: of their mark-up only line breaks and images from the web are let in. */
function commentMarkup(html: string | undefined): DocumentFragment {
  const fragment = DOMPurify.sanitize(html ?? '', {
    ALLOWED_TAGS: ['br', 'img'],
    ALLOWED_ATTR: ['src', 'class', 'alt', 'width', 'height'],
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
    RETURN_DOM_FRAGMENT: true,
  })!
  for (const image of fragment.querySelectorAll('img')) {
    if (!/^https?:$/.test(schemeOf(image.getAttribute('src') ?? ''))) image.remove()
  }
  return fragment
}

const listOf = <Item>(items: Item[] | null | undefined) => (Array.isArray(items) ? items : [])
const markupOf = (elements: HTMLElement[]) => elements.map((element) => element.outerHTML).join('')

function withContent(className: string, comment: CommentsModel): HTMLElement {
  const block = el('div', className)
  fill(block, commentMarkup(comment.Content))
  return block
}

const replyButton = (comment: CommentsModel) => el('span', 'reply-btn', { 'data-id': comment.CommentId }, '回复')

const thumbnails = (images: CommentsModel['ImageSet']) =>
  listOf(images).map(({ Small }) => div('img-list linkBreak', el('img', '', { src: Small, alt: '' })))

const moreButton = () => div('more-btn', '查看更多回复')

const addressee = (user: CommentUser | null | undefined) =>
  user ? [span('respond', '回复'), span('to-user', user.NickName)] : []

const portraitOf = (comment: CommentsModel) => comment.offAccount?.offAccountLogo || comment.User.UserHead || ''
const nameOf = (comment: CommentsModel) => comment.offAccount?.offAccountName || comment.User.NickName || ''

function replyElement(reply: CommentsModel): HTMLElement {
  const text = div(
    'reply-txt',
    withContent('txt', reply),
    div('time', span('timer', reply.AddTime), replyButton(reply)),
  )
  const details = div(
    'reply-details',
    div('reply-name', span('major', nameOf(reply)), ...addressee(reply.ToUser)),
    text,
    div('comments-img linkBreak', ...thumbnails(reply.ImageSet)),
  )
  const portrait = div('reply-portrait', el('img', '', { src: portraitOf(reply), alt: '' }))
  return el('div', 'reply-list', { id: `reply_${reply.CommentId}` }, div('reply-user-message', portrait, details))
}

function commentElement(comment: CommentsModel): HTMLElement {
  const { CommentId } = comment
  const info = div('user-info', span('user-name', nameOf(comment)), span('user-address', comment.Area))
  const body = div(
    'user-comments',
    withContent('comments-txt', comment),
    div('comments-img linkBreak', ...thumbnails(comment.ImageSet)),
    div('timer', span('time', comment.AddTime), replyButton(comment)),
  )
  return el(
    'div',
    'comments-list',
    { id: `comment_${CommentId}` },
    el(
      'div',
      'main',
      { 'data-id': CommentId },
      div('user-portrait', el('img', '', { src: portraitOf(comment), alt: '' })),
      div('user-message', info, body),
    ),
    el(
      'div',
      'reply',
      { 'data-id': CommentId },
      div('reply-content', ...listOf(comment.ReplyList).map(replyElement)),
      comment.isMore && moreButton(),
    ),
  )
}

/** One listener serves the buttons of every insertion, so a tap calls its hook once. */
const hooks: { reply?: IdHook; more?: IdHook } = {}
let listening = false

function listen(): void {
  if (listening) return
  listening = true
  onTap(document.body, '.reply-btn[data-id]', (button) => hooks.reply?.(Number.parseInt(button.dataset.id ?? '', 10)))
  onTap(document.body, '.more-btn', (button) => {
    button.hidden = true
    hooks.more?.(Number.parseInt(button.closest<HTMLElement>('.reply')?.dataset.id ?? '', 10))
  })
}

export class Comments {
  private readonly dom: string
  private readonly replyFn: IdHook
  private readonly moreReplyFn: IdHook

  constructor(options: { commentPageData: CommentsModel[]; dom: string; replyFn: IdHook; moreReplyFn: IdHook }) {
    this.dom = options.dom
    this.replyFn = options.replyFn
    this.moreReplyFn = options.moreReplyFn
    this.renderHtml(options.commentPageData)
  }

  renderHtml(comments: CommentsModel[]): void {
    this.insert(comments, 'beforeend')
    this.imageZoom()
    this.bindButtons()
  }

  addCommentHtml(comments: CommentsModel[], atStart: boolean, done?: () => void): void {
    this.insert(comments, atStart ? 'afterbegin' : 'beforeend')
    done?.()
    this.bindButtons()
  }

  /** Replies to a comment join its replies; replies to a reply stand beside it, `after` or before. */
  addReplyComment(replies: CommentsModel[], after: boolean, commentId: number | string, done?: () => void): void {
    const comment = document.getElementById(`comment_${commentId}`)
    if (comment) {
      comment.querySelector('.reply-content')!.insertAdjacentHTML('afterbegin', this.replyList(replies))
    } else {
      // A page with replies of its own making may leave out the line.
      const reply = document.getElementById(`reply_${commentId}`) ?? document.getElementById(`reply${commentId}`)
      reply?.insertAdjacentHTML(after ? 'afterend' : 'beforebegin', this.replyList(replies))
      done?.()
    }
    this.bindButtons()
  }

  mainList = (comments: CommentsModel[]) => markupOf(comments.map(commentElement))
  replyList = (replies: CommentsModel[]) => markupOf(listOf(replies).map(replyElement))
  handleImage = (images: CommentsModel['ImageSet']) => markupOf(thumbnails(images))
  userReply = (user: CommentUser | null | undefined) => markupOf(addressee(user))
  addMoreComments = (isMore: boolean) => (isMore ? moreButton().outerHTML : '')
  publicPic = portraitOf
  publicName = nameOf

  /** Makes the thumbnails of the document one group for the full-screen preview. */
  imageZoom(): void {
    for (const image of document.querySelectorAll('.linkBreak img')) {
      image.setAttribute('data-preview-src', '')
      image.setAttribute('data-preview-group', '1')
    }
    startPreview()
  }

  replyEvent(hook: IdHook): void {
    hooks.reply = hook
    listen()
  }

  moreEvent(hook: IdHook): void {
    hooks.more = hook
    listen()
  }

  private insert(comments: CommentsModel[], place: InsertPosition): void {
    document.querySelector(this.dom)?.insertAdjacentHTML(place, this.mainList(comments))
  }

  private bindButtons(): void {
    this.replyEvent(this.replyFn)
    this.moreEvent(this.moreReplyFn)
  }
}
