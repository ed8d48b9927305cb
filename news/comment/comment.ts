/**
 * Shows the comments on an article, with their replies. Loads them from the server, and calls functions of the page
 * when the user taps "reply" or "more replies".
 * This script is for other web pages. The news pages don't load it.
 */
import DOMPurify from 'dompurify'
import { div, el, onTap, setChildren, span } from '../page/dom'
import { enablePreview } from './preview'
import { showToast } from './toast'

interface CommentUser {
  UserHead?: string
  NickName?: string
}

export interface CommentsModel {
  CommentId: number | string
  User: CommentUser
  /** The official account that is shown as the author of the comment. */
  offAccount?: { offAccountLogo?: string; offAccountName?: string } | null
  Area?: string
  /** HTML, in which emoji are images. */
  Content?: string
  ImageSet?: { Small: string }[] | null
  AddTime?: string
  ReplyList?: CommentsModel[] | null
  /** Whether the server has more replies than those in `ReplyList`. */
  isMore?: boolean
  /** Only in replies: the user to whom the reply is addressed. */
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

type CommentCallback = (commentId: number) => void

/** The last page of comments that wasn't empty. */
export let commentsData: CommentPage | undefined

export async function getData({ customerService, ...form }: CommentRequest): Promise<void> {
  const path = customerService ? '/Pub/Comment/GetPagedNoEntReply' : '/Pub/Comment/GetPagedHaveEntReply'
  const body = new URLSearchParams(Object.entries(form).map(([name, value]) => [name, String(value)]))
  try {
    const response = await fetch(path, { method: 'POST', body })
    if (!response.ok) throw new Error(`${path} answered ${response.status}`)
    const result: { code?: string | number; bodyMessage?: string } | null = await response.json()
    if (!result?.bodyMessage) return
    if (String(result.code) !== '0') {
      showToast('网络异常', 1500, 'bgbg')
      return
    }
    const commentPage: CommentPage = JSON.parse(result.bodyMessage)
    if (!commentPage.PageDatas?.length) return
    commentsData = commentPage
    new Comments({ commentPageData: commentPage.PageDatas, dom: '#comments-details', replyFn() {}, moreReplyFn() {} })
  } catch (failure) {
    console.debug(failure)
  }
}

/** Returns the scheme of a URL, or an empty text if the URL is invalid. A relative URL has the scheme "https:". */
function schemeOf(url: string): string {
  try {
    return new URL(url, 'https://relative').protocol
  } catch {
    return ''
  }
}

/** Cleans the HTML of a comment. Users write comments, so only line breaks and images from the web are kept. */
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

const asList = <Item>(items: Item[] | null | undefined) => (Array.isArray(items) ? items : [])
const toHtml = (elements: HTMLElement[]) => elements.map((element) => element.outerHTML).join('')

function contentElement(className: string, comment: CommentsModel): HTMLElement {
  const block = el('div', className)
  setChildren(block, commentMarkup(comment.Content))
  return block
}

const replyButton = (comment: CommentsModel) => el('span', 'reply-btn', { 'data-id': comment.CommentId }, '回复')

const thumbnails = (images: CommentsModel['ImageSet']) =>
  asList(images).map(({ Small }) => div('img-list linkBreak', el('img', '', { src: Small, alt: '' })))

const moreButton = () => div('more-btn', '查看更多回复')

const addresseeElements = (user: CommentUser | null | undefined) =>
  user ? [span('respond', '回复'), span('to-user', user.NickName)] : []

const portraitUrlOf = (comment: CommentsModel) => comment.offAccount?.offAccountLogo || comment.User.UserHead || ''
const displayNameOf = (comment: CommentsModel) => comment.offAccount?.offAccountName || comment.User.NickName || ''

function replyElement(reply: CommentsModel): HTMLElement {
  const textBlock = div(
    'reply-txt',
    contentElement('txt', reply),
    div('time', span('timer', reply.AddTime), replyButton(reply)),
  )
  const details = div(
    'reply-details',
    div('reply-name', span('major', displayNameOf(reply)), ...addresseeElements(reply.ToUser)),
    textBlock,
    div('comments-img linkBreak', ...thumbnails(reply.ImageSet)),
  )
  const portrait = div('reply-portrait', el('img', '', { src: portraitUrlOf(reply), alt: '' }))
  return el('div', 'reply-list', { id: `reply_${reply.CommentId}` }, div('reply-user-message', portrait, details))
}

function commentElement(comment: CommentsModel): HTMLElement {
  const { CommentId } = comment
  const info = div('user-info', span('user-name', displayNameOf(comment)), span('user-address', comment.Area))
  const body = div(
    'user-comments',
    contentElement('comments-txt', comment),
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
      div('user-portrait', el('img', '', { src: portraitUrlOf(comment), alt: '' })),
      div('user-message', info, body),
    ),
    el(
      'div',
      'reply',
      { 'data-id': CommentId },
      div('reply-content', ...asList(comment.ReplyList).map(replyElement)),
      comment.isMore && moreButton(),
    ),
  )
}

/**
 * The functions to call for taps on "reply" and "more replies". Each kind of button has one listener for the whole
 * page, so that a tap never calls its function twice.
 */
const callbacks: { reply?: CommentCallback; more?: CommentCallback } = {}
let isListening = false

function listenForTaps(): void {
  if (isListening) return
  isListening = true
  onTap(document.body, '.reply-btn[data-id]', (button) =>
    callbacks.reply?.(Number.parseInt(button.dataset.id ?? '', 10)),
  )
  onTap(document.body, '.more-btn', (button) => {
    button.hidden = true
    callbacks.more?.(Number.parseInt(button.closest<HTMLElement>('.reply')?.dataset.id ?? '', 10))
  })
}

export class Comments {
  private readonly dom: string
  private readonly replyFn: CommentCallback
  private readonly moreReplyFn: CommentCallback

  constructor(options: {
    commentPageData: CommentsModel[]
    dom: string
    replyFn: CommentCallback
    moreReplyFn: CommentCallback
  }) {
    this.dom = options.dom
    this.replyFn = options.replyFn
    this.moreReplyFn = options.moreReplyFn
    this.renderHtml(options.commentPageData)
  }

  renderHtml(comments: CommentsModel[]): void {
    this.insertComments(comments, 'beforeend')
    this.imageZoom()
    this.bindButtons()
  }

  addCommentHtml(comments: CommentsModel[], atStart: boolean, done?: () => void): void {
    this.insertComments(comments, atStart ? 'afterbegin' : 'beforeend')
    done?.()
    this.bindButtons()
  }

  /**
   * Adds replies to a comment, or beside another reply.
   * - `after`: whether to add them after that reply, or before it.
   * - `done`: not called if `commentId` is that of a comment.
   */
  addReplyComment(replies: CommentsModel[], after: boolean, commentId: number | string, done?: () => void): void {
    const comment = document.getElementById(`comment_${commentId}`)
    if (comment) {
      comment.querySelector('.reply-content')!.insertAdjacentHTML('afterbegin', this.replyList(replies))
    } else {
      // A page that creates replies itself may leave out the underscore in their ids.
      const reply = document.getElementById(`reply_${commentId}`) ?? document.getElementById(`reply${commentId}`)
      reply?.insertAdjacentHTML(after ? 'afterend' : 'beforebegin', this.replyList(replies))
      done?.()
    }
    this.bindButtons()
  }

  mainList = (comments: CommentsModel[]) => toHtml(comments.map(commentElement))
  replyList = (replies: CommentsModel[]) => toHtml(asList(replies).map(replyElement))
  handleImage = (images: CommentsModel['ImageSet']) => toHtml(thumbnails(images))
  userReply = (user: CommentUser | null | undefined) => toHtml(addresseeElements(user))
  addMoreComments = (isMore: boolean) => (isMore ? moreButton().outerHTML : '')
  publicPic = portraitUrlOf
  publicName = displayNameOf

  /** Puts all thumbnails of the page into one group, which the full-screen preview shows together. */
  imageZoom(): void {
    for (const image of document.querySelectorAll('.linkBreak img')) {
      image.setAttribute('data-preview-src', '')
      image.setAttribute('data-preview-group', '1')
    }
    enablePreview()
  }

  replyEvent(callback: CommentCallback): void {
    callbacks.reply = callback
    listenForTaps()
  }

  moreEvent(callback: CommentCallback): void {
    callbacks.more = callback
    listenForTaps()
  }

  private insertComments(comments: CommentsModel[], position: InsertPosition): void {
    document.querySelector(this.dom)?.insertAdjacentHTML(position, this.mainList(comments))
  }

  private bindButtons(): void {
    this.replyEvent(this.replyFn)
    this.moreEvent(this.moreReplyFn)
  }
}
