/** Images and videos of the article's body: room before they arrive, the preview list, and when the videos are ready. */
import { frameBlock } from './dom'
import { page } from './state'

/** An image tag; a ">" inside a quoted value does not end it. */
const imageTag = /<img(?:"[^"]*"|'[^']*'|[^'">])*>/gi

/**
 * Puts every image into a box of its own. This works on the text, before it is parsed: a block inside a paragraph ends
 * the paragraph there, and the margins of the page count on that.
 */
export const boxImages = (html: string) =>
  html.replace(imageTag, (tag) => `<div class="img_box${tag.includes('img_logo') ? ' img_logo_box' : ''}">${tag}</div>`)

/** A page from a local file has no scheme that an address could inherit. */
const completeUrl = (address: string) => (address.startsWith('//') ? `https:${address}` : address)

export function completeAddresses(body: HTMLElement): void {
  for (const image of body.querySelectorAll('img'))
    image.setAttribute('src', completeUrl(image.getAttribute('src') ?? ''))
}

/** A plain number of pixels; anything else reserves no room. */
export const plainPixels = (value: string) => (/^\d+(\.\d+)?(px)?$/.test(value) ? Number.parseFloat(value) : 0)

const pixels = (image: HTMLImageElement, name: string) =>
  plainPixels(image.getAttribute(`data-${name}`) || image.getAttribute(name) || '')

/** Pictures without a ground of their own are made for white paper, and nothing tells which have one. Icons do without. */
const smallestChart = 100

export function prepareImages(body: HTMLElement): void {
  const images = [...body.querySelectorAll('img')]
  const bodyWidth = body.clientWidth
  const roomFor = new Map(images.map((image) => [image, image.closest('.img_box')?.clientWidth ?? 0]))
  page.imgBoxList = images.map((image) => image.getAttribute('src')!)
  images.forEach((image, index) => {
    image.setAttribute('data-index', String(index))
    const box = image.closest<HTMLElement>('.img_box')
    if (!box) return
    const [width, height] = [pixels(image, 'width'), pixels(image, 'height')]
    const isSqueezed = roomFor.get(image)! < Math.min(width, bodyWidth)
    if (isSqueezed) {
      // A table's cell takes its width from what lies in it, and from a picture that may shrink it takes next to none.
      box.classList.add('img_flow')
      box.style.minWidth = `${Math.min(width, bodyWidth / 3)}px`
    } else if (width && height) {
      const half = width <= bodyWidth ? `${height / 2}px` : `${(height / width / 2) * 100}%`
      box.style.padding = `${half} 0`
    } else {
      box.classList.add('img_flow')
    }
    const arrived = () => {
      box.classList.add('nobg')
      if (image.clientWidth >= smallestChart) box.classList.add('paper')
    }
    if (image.complete && image.naturalWidth > 0) arrived()
    else image.addEventListener('load', arrived, { once: true })
  })
}

const videoAttributes = {
  'x5-video-player-type': 'h5',
  playsinline: '',
  'webkit-playsinline': '',
  disablePictureInPicture: '',
  controlsList: 'nodownload',
}

export function prepareVideos(body: HTMLElement): void {
  const videos = [...body.querySelectorAll('video')]
  for (const video of videos) {
    if (video.getAttribute('width') === '50%') video.setAttribute('width', '100%')
    for (const [name, value] of Object.entries(videoAttributes)) video.setAttribute(name, value)
  }
  const waiting = new Set(videos.filter((video) => video.readyState < HTMLMediaElement.HAVE_FUTURE_DATA))
  const finishWhenReady = () => {
    if (waiting.size === 0) page.videoFinish = true
  }
  for (const video of waiting) {
    video.addEventListener(
      'loadeddata',
      () => {
        waiting.delete(video)
        finishWhenReady()
      },
      { once: true },
    )
  }
  finishWhenReady()
}

/** What the host needs to know of the videos before it trusts the page's height. */
export function videoState() {
  const hasVideo = !!frameBlock('news_details')?.querySelector('video')
  return { hasVideo, videoFinish: !hasVideo || page.videoFinish }
}
