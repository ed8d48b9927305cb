/** The letters and colours that tell the stretches of time in a market profile apart. Both begin anew after 52. */
import { webchartAllColorChangeToRgba } from '../paint/colours'

export const wordMap = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz'

const paletteSteps = 14

type Channels = [red: number, green: number, blue: number, alpha: number]

function parseColor(color: string): Channels {
  const { r = 0, g = 0, b = 0, a } = webchartAllColorChangeToRgba(color)
  return [r, g, b, Number(a)]
}

const textOf = ([r, g, b, a]: Channels): string => `rgba(${Math.round(r)}, ${Math.round(g)}, ${Math.round(b)}, ${a})`

let known = { key: '', palette: [] as readonly string[] }
/** The colours of the columns. They are wanted in every frame, and change with the settings alone. */
export function paletteOf(colours: readonly string[]): readonly string[] {
  const key = colours.join()
  if (known.key !== key) known = { key, palette: generateGradient(colours, paletteSteps) }
  return known.palette
}

/** From each colour to the next one, and from the last to the first, in `steps` - 1 steps. */
export function generateGradient(colours: readonly string[], steps: number): string[] {
  const stops = [...colours, colours[0]].map(parseColor)
  return stops.slice(1).flatMap((end, i) =>
    Array.from({ length: steps - 1 }, (_, step) => {
      const share = step / (steps - 1)
      return textOf(stops[i].map((from, k) => from + (end[k] - from) * share) as Channels)
    }),
  )
}
