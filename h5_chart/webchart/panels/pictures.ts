/**
 * Paths of the engine's image files, relative to the page. The development server reads the files from the source
 * folder, and the build copies them.
 *
 * For the flat package, which has all files in one folder, the build replaces each path in the code by the bare file
 * name. It finds only complete paths, so never put a path together from parts.
 */
import { webchart_tailor_svg } from '../vocabulary/interfacePictures'

export const enginePictures = {
  loading: 'webchart/image/loading.png',
  noData: 'webchart/image/noData.png',
  noData_dark: 'webchart/image/noData_dark.png',
  noNetwork: 'webchart/image/noNetwork.png',
  noNetwork_dark: 'webchart/image/noNetwork_dark.png',
} as const

/** The scissors icon as an image that a canvas can paint. */
export const tailorImg = new Image()
tailorImg.src = `data:image/svg+xml;base64,${btoa(webchart_tailor_svg)}`

const preloadedImages: HTMLImageElement[] = []

/** Loads the images in advance. When the network is lost, the image that says so can't be loaded any more. */
export function loadEnginePictures(): void {
  for (const path of Object.values(enginePictures)) {
    const image = new Image()
    image.src = path
    preloadedImages.push(image)
  }
}
