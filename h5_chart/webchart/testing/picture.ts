/**
 * Compares a painted canvas with a stored picture that a person has checked. To renew a picture, delete its file, run
 * the test and look at the new picture.
 */
import { commands } from 'vitest/browser'

/**
 * Maximum difference of a colour channel, and maximum ratio of pixels with a larger difference. Needed because browsers
 * smooth edges differently.
 */
const tolerance = { channel: 48, pixels: 0.002 }

export async function comparePicture(canvas: HTMLCanvasElement, name: string): Promise<void> {
  const filePath = `h5_chart/webchart/testing/pictures/${name}.png`
  const expected = await readPicture(filePath)
  if (!expected) {
    await commands.writeFile(filePath, canvas.toDataURL().split(',')[1], 'base64')
    throw new Error(`${filePath} is new: look at it, and keep it if it is right`)
  }
  const { width, height } = canvas
  if (expected.width !== width || expected.height !== height) throw new Error(`${filePath} has another size`)
  const [actualPixels, expectedPixels] = [canvas, expected].map((image) => pixelsOf(image, width, height))
  let differentCount = 0
  for (let i = 0; i < actualPixels.length; i += 4) {
    if (
      [0, 1, 2].some((channel) => Math.abs(actualPixels[i + channel] - expectedPixels[i + channel]) > tolerance.channel)
    )
      differentCount++
  }
  const ratio = differentCount / (width * height)
  if (ratio > tolerance.pixels) throw new Error(`${(ratio * 100).toFixed(2)} % of the pixels differ from ${filePath}`)
}

async function readPicture(filePath: string): Promise<HTMLImageElement | undefined> {
  const base64 = await commands.readFile(filePath, 'base64').catch(() => undefined)
  if (!base64) return undefined
  const image = new Image()
  image.src = `data:image/png;base64,${base64}`
  await image.decode()
  return image
}

function pixelsOf(image: CanvasImageSource, width: number, height: number): Uint8ClampedArray {
  const ctx = new OffscreenCanvas(width, height).getContext('2d')!
  ctx.fillStyle = '#ffffff'
  ctx.fillRect(0, 0, width, height)
  ctx.drawImage(image, 0, 0)
  return ctx.getImageData(0, 0, width, height).data
}
