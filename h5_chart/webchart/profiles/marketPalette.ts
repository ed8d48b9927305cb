/** The letters and colours of the time blocks in a market profile. Both start again after 52 time blocks. */
import { webchartAllColorChangeToRgba } from '../paint/colours'

export const wordMap = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz'

const paletteSteps = 14

type Channels = [red: number, green: number, blue: number, alpha: number]

function parseColor(color: string): Channels {
  const { r = 0, g = 0, b = 0, a } = webchartAllColorChangeToRgba(color)
  return [r, g, b, Number(a)]
}

const toRgba = ([r, g, b, a]: Channels): string => `rgba(${Math.round(r)}, ${Math.round(g)}, ${Math.round(b)}, ${a})`

let cached = { key: '', palette: [] as readonly string[] }
/**
 * Returns the colours of the time blocks. They are cached, because they are needed in every frame and only change with
 * the settings.
 */
export function paletteOf(colours: readonly string[]): readonly string[] {
  const key = colours.join()
  if (cached.key !== key) cached = { key, palette: generateGradient(colours, paletteSteps) }
  return cached.palette
}

/**
 * Returns gradients from each colour to the next one, and from the last colour back to the first. Each gradient has
 * `steps` - 1 colours, because its end colour begins the next gradient.
 */
export function generateGradient(colours: readonly string[], steps: number): string[] {
  const stops = [...colours, colours[0]].map(parseColor)
  return stops.slice(1).flatMap((end, i) =>
    Array.from({ length: steps - 1 }, (_, step) => {
      const fraction = step / (steps - 1)
      return toRgba(stops[i].map((start, channel) => start + (end[channel] - start) * fraction) as Channels)
    }),
  )
}
