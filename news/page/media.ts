/**
 * Prepares the images and videos of an article: lists the images for the host's preview, and reserves space for
 * images that are still loading.
 */
import { findBlock } from './dom'
import { page } from './state'

/**
 * Matches an image tag, also if a quoted attribute contains ">". An unclosed tag ends at the next image, because
 * searching the whole text for the end of each tag would block the page.
 */
const imageTag = /<img(?:"[^"]*"|'[^']*'|(?!<img)[^'">])*>/gi

/**
 * Wraps each image into a box. Works on the HTML text before it is parsed: the parser then ends the paragraph before
 * the box, and the page's margins depend on that.
 */
export const wrapImages = (html: string) =>
  html.replace(imageTag, (tag) => `<div class="img_box${tag.includes('img_logo') ? ' img_logo_box' : ''}">${tag}</div>`)

/** Adds "https:" to a URL that begins with "//". On a page from a local file, such a URL would lead to a file. */
const completeUrl = (url: string) => (url.startsWith('//') ? `https:${url}` : url)

/** Completes the URLs of all media and links. An image without a URL gets an empty one. */
export function completeUrls(article: ParentNode): void {
  for (const image of article.querySelectorAll('img:not([src])')) image.setAttribute('src', '')
  for (const name of ['src', 'poster', 'href']) {
    for (const element of article.querySelectorAll(`[${name}^="//"]`))
      element.setAttribute(name, completeUrl(element.getAttribute(name)!))
  }
  // Contains the URLs of an image for several pixel densities.
  for (const element of article.querySelectorAll('[srcset]')) {
    const urls = element.getAttribute('srcset')!
    element.setAttribute('srcset', urls.replace(/(^|,\s*)(?=\/\/)/g, '$1https:'))
  }
}

/** Returns the number in a length such as "300" or "300px", and 0 for lengths in other units. */
export const parsePixels = (value: string) => (/^\d+(\.\d+)?(px)?$/.test(value) ? Number.parseFloat(value) : 0)

const declaredSize = (image: HTMLImageElement, dimension: string) =>
  parsePixels(image.getAttribute(`data-${dimension}`) || image.getAttribute(dimension) || '')

/**
 * The minimum width of images that get a white background, in px. Transparent images are made for white paper, and the
 * page can't detect which images are transparent. Narrower images are icons, which need no background.
 */
const minWidthForWhiteBackground = 100

export function prepareImages(body: HTMLElement): void {
  const images = [...body.querySelectorAll('img')]
  const bodyWidth = body.clientWidth
  const boxWidths = new Map(images.map((image) => [image, image.closest('.img_box')?.clientWidth ?? 0]))
  page.imgBoxList = images.map((image) => image.getAttribute('src')!)
  images.forEach((image, index) => {
    image.setAttribute('data-index', String(index))
    const box = image.closest<HTMLElement>('.img_box')
    if (!box) return
    const [width, height] = [declaredSize(image, 'width'), declaredSize(image, 'height')]
    const isSqueezed = boxWidths.get(image)! < Math.min(width, bodyWidth)
    if (isSqueezed) {
      // A table cell is as wide as its content, and an image that may shrink gives it almost no width. So the box gets
      // a minimum.
      box.classList.add('img_flow')
      box.style.minWidth = `${Math.min(width, bodyWidth / 3)}px`
    } else if (width && height) {
      const verticalPadding = width <= bodyWidth ? `${height / 2}px` : `${(height / width / 2) * 100}%`
      box.style.padding = `${verticalPadding} 0`
    } else {
      box.classList.add('img_flow')
    }
    const showImage = () => {
      box.classList.add('nobg')
      if (image.clientWidth >= minWidthForWhiteBackground) box.classList.add('paper')
    }
    if (image.complete && image.naturalWidth > 0) showImage()
    else image.addEventListener('load', showImage, { once: true })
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
  const pendingVideos = new Set(videos.filter((video) => video.readyState < HTMLMediaElement.HAVE_FUTURE_DATA))
  const finishIfLoaded = () => {
    if (pendingVideos.size === 0) page.videoFinish = true
  }
  for (const video of pendingVideos) {
    video.addEventListener(
      'loadeddata',
      () => {
        pendingVideos.delete(video)
        finishIfLoaded()
      },
      { once: true },
    )
  }
  finishIfLoaded()
}

/**
 * Tells the host whether the article has videos, and whether they have loaded. Until then, the page's height may still
 * change.
 */
export function videoState() {
  const hasVideo = !!findBlock('news_details')?.querySelector('video')
  return { hasVideo, videoFinish: !hasVideo || page.videoFinish }
}
