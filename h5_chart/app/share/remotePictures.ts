/**
 * Loads images from other hosts for the pictures that users share. An image that takes longer than a few seconds is
 * left out of the picture.
 */
import { env, pageSettings } from '../../env'

export const imageTimeoutMs = 3000

/** Returns undefined if the promise takes longer than `ms`. */
export const withTimeout = <Value>(promise: Promise<Value>, ms = imageTimeoutMs): Promise<Value | undefined> =>
  Promise.race([promise, new Promise<undefined>((resolve) => setTimeout(resolve, ms))])

/**
 * Returns the URL of an image. For the images of the brand, the settings contain paths without a host. These
 * images are on the image host.
 */
export const imageUrlOf = (path: string) => (path.startsWith('/') ? (pageSettings.imageHost || env.tlApi) + path : path)

/** Returns undefined if the image can't be loaded in time. */
export function loadImage(path: string): Promise<HTMLImageElement | undefined> {
  const image = new Image()
  image.crossOrigin = 'anonymous'
  image.src = imageUrlOf(path)
  return withTimeout(
    new Promise<HTMLImageElement | undefined>((resolve) => {
      image.onload = () => resolve(image)
      image.onerror = () => resolve(undefined)
    }),
  )
}
