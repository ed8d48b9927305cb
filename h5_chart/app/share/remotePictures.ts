/** Pictures that come from other hosts. One that isn't there after a few seconds is left out, so that nobody waits for it. */
import { env, pageSettings } from '../../env'

/** ms */
export const patience = 3000

/** Nothing when it takes longer. */
export const inTime = <Value>(awaited: Promise<Value>, ms = patience): Promise<Value | undefined> =>
  Promise.race([awaited, new Promise<undefined>((resolve) => setTimeout(resolve, ms))])

/** The settings name the pictures of the brand by their paths on the image host. */
export const addressOf = (path: string) => (path.startsWith('/') ? (pageSettings.imageHost || env.tlApi) + path : path)

export function loadImage(path: string): Promise<HTMLImageElement | undefined> {
  const image = new Image()
  image.crossOrigin = 'anonymous'
  image.src = addressOf(path)
  return inTime(
    new Promise<HTMLImageElement | undefined>((resolve) => {
      image.onload = () => resolve(image)
      image.onerror = () => resolve(undefined)
    }),
  )
}
