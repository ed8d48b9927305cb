/**
 * The engine's picture files. They stand at these addresses beside the page: the development server finds them in the
 * source folder, the build copies them there, and in a flat package the build turns each whole path in the code into the
 * file's bare name. So write paths in one piece.
 */
import { webchart_tailor_svg } from '../vocabulary/interfacePictures'

export const enginePictures = {
  loading: 'webchart/image/loading.png',
  noData: 'webchart/image/noData.png',
  noData_dark: 'webchart/image/noData_dark.png',
  noNetwork: 'webchart/image/noNetwork.png',
  noNetwork_dark: 'webchart/image/noNetwork_dark.png',
} as const

/** Scissors, ready for painting. */
export const tailorImg = new Image()
tailorImg.src = `data:image/svg+xml;base64,${btoa(webchart_tailor_svg)}`

const keptReady: HTMLImageElement[] = []

/** Loads the pictures ahead of need: the one for a lost network can't be loaded any more when it is wanted. */
export function loadEnginePictures(): void {
  for (const address of Object.values(enginePictures)) {
    const image = new Image()
    image.src = address
    keptReady.push(image)
  }
}
