/*
 * Runs the comment list in a DOM and checks the requests it sends, the HTML it builds and the
 * functions its buttons call. A test fills the empty `#comments-details` either through `getData`
 * with a mocked answer or through `showComments`. The tap listeners on the body, the flags that
 * guard them and `commentsData` are state of the imported modules, so they outlive a test, while
 * the markup doesn't.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Comments, type CommentsModel, commentsData, getData } from './comment'

/**
 * `fields` is spread last, so a test can replace any default, for example `Content`.
 */
const comment = (CommentId: number, fields: Partial<CommentsModel> = {}): CommentsModel => ({
  CommentId,
  User: { UserHead: 'u.png', NickName: `user ${CommentId}` },
  Content: `text ${CommentId}`,
  ...fields,
})
const request = { type: 1, aid: 2, score: 0, replys: 3, pageIndex: 1, pageSize: 20 }
const showComments = (commentPageData: CommentsModel[], replyFn = vi.fn(), moreReplyFn = vi.fn()) => ({
  comments: new Comments({ commentPageData, dom: '#comments-details', replyFn, moreReplyFn }),
  replyFn,
  moreReplyFn,
})
const $ = (selector: string) => document.querySelector<HTMLElement>(selector)!

// Replaces the children of the body, not the body itself. The tap listeners are attached to the
// body just once per module, so a new body would leave later tests without them.
beforeEach(() => {
  document.body.innerHTML = '<div id="comments-details"></div>'
})
afterEach(() => void vi.restoreAllMocks())

/** Requests a page of comments. The server responds with `code` and `PageDatas`. Returns the request. */
async function loadPage(code: string | number, PageDatas: CommentsModel[]) {
  // `bodyMessage` is JSON inside JSON, because `getData` parses it separately after it has checked
  // `code`.
  const response = new Response(JSON.stringify({ code, bodyMessage: JSON.stringify({ PageDatas }) }))
  const fetchSpy = vi.spyOn(window, 'fetch').mockResolvedValueOnce(response)
  // `customerService` selects the path and is taken out of the form, so it must not appear in the
  // body that the first test compares.
  await getData({ ...request, customerService: true })
  return fetchSpy.mock.lastCall!
}

test('getData loads and shows a page of comments', async () => {
  const [path, options] = await loadPage('0', [comment(1)])
  expect(path).toBe('/Pub/Comment/GetPagedNoEntReply')
  expect(String(options!.body)).toBe('type=1&aid=2&score=0&replys=3&pageIndex=1&pageSize=20')
  expect($('#comment_1 .user-name').textContent).toBe('user 1')
})

test('getData ignores an empty page of comments', async () => {
  await loadPage('0', [comment(1)])
  const previousData = commentsData
  // The code is the number 0 here and the text "0" above. `getData` compares it as a text, so both
  // mean success.
  await loadPage(0, [])
  // Compares identity: the imported binding is live, so it would show a new object if the empty
  // page had been stored.
  expect(commentsData).toBe(previousData)
})

test('getData shows a message if the server refuses the request', async () => {
  await loadPage('0', [comment(1)])
  await loadPage(5, [comment(2)])
  expect($('.bgbg').textContent).toBe('网络异常')
  expect(document.querySelectorAll('.comments-list')).toHaveLength(1)
})

test('only line breaks and images from the web are kept in the HTML of a comment', () => {
  // The `data:` image and the one with an invalid URL pass DOMPurify's list of tags, or may do so,
  // and are then removed for their scheme. The relative URL resolves to https and stays. Of `b`
  // and `a` the text remains, of `script` nothing.
  const Content =
    'a<br><b onclick="x()">b</b><img class="emoji" src="/e/1.png" onerror="x()" style="width:9em"><img src="data:image/png,x"><img src="https://["><a href="https://x.invalid">c</a><script>x()</script>'
  showComments([comment(1, { Content, Area: '<i>' })])
  expect($('.comments-txt').innerHTML).toBe('a<br>b<img class="emoji" src="/e/1.png">c')
  expect($('.user-address').textContent).toBe('<i>')
})

test('a tap on a button of a comment calls the function of the button once, even after more comments were added', () => {
  const { comments, replyFn, moreReplyFn } = showComments([comment(1, { isMore: true }), comment(2, { isMore: false })])
  // Each call binds the buttons again, which must replace the callbacks without adding listeners.
  // Each comment goes to the start, so 5 ends up first.
  for (const id of [3, 4, 5]) comments.addCommentHtml([comment(id)], true)
  $('#comment_1 .reply-btn').click()
  expect(replyFn.mock.calls).toEqual([[1]])
  $('#comment_1 .more-btn').click()
  expect(moreReplyFn.mock.calls).toEqual([[1]])
  expect($('#comment_1 .more-btn').hidden).toBe(true)
  expect($('#comment_2 .more-btn')).toBeNull()
  expect($('#comments-details').firstElementChild!.id).toBe('comment_5')
})

test('a new reply is added at the top of the replies to its comment, or directly after the reply that it answers', () => {
  // An empty account name falls back to the nickname, while the logo still replaces the user's
  // portrait.
  const official = { offAccountName: '', offAccountLogo: 'logo.png' }
  const { comments } = showComments([comment(1, { ReplyList: [comment(11, { offAccount: official })] })])
  const done = vi.fn()
  comments.addReplyComment([comment(12, { ToUser: { NickName: 'Ann' } })], false, 1, done)
  expect(done).not.toHaveBeenCalled()
  // No comment has the id 11, so the search goes on to `reply_11`, and `done` is called.
  comments.addReplyComment([comment(13)], true, 11, done)
  expect(done).toHaveBeenCalledOnce()
  expect([...document.querySelectorAll('.reply-list')].map(({ id }) => id)).toEqual([
    'reply_12',
    'reply_11',
    'reply_13',
  ])
  expect($('#reply_12 .reply-name').textContent).toBe('user 12回复Ann')
  expect($('#reply_11 .major').textContent).toBe('user 11')
  expect($('#reply_11 img').getAttribute('src')).toBe('logo.png')
})

test('a tap on a thumbnail opens all thumbnails of the page full-screen', () => {
  showComments([comment(1, { ImageSet: [{ Small: 'a.png' }, { Small: 'b.png' }] }), comment(2, { ImageSet: null })])
  $('.img-list img').click()
  expect(document.querySelectorAll('.comments-preview img')).toHaveLength(2)
  $('.comments-preview').click()
  expect($('.comments-preview')).toBeNull()
})
