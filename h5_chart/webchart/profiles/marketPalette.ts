/** The letters and colours of the time blocks in a market profile. Both start again after 52 time blocks. */
import { webchartAllColorChangeToRgba } from '../paint/colours'

export const wordMap = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz'

const paletteSteps = 14

type Color = Readonly<Record<'r' | 'g' | 'b' | 'a', number>>

function parseColor(color: string): Color {
  const { r = 0, g = 0, b = 0, a } = webchartAllColorChangeToRgba(color)
  return { r, g, b, a: Number(a) }
}

/** Returns a colour between two others. `fraction` is 0 for the start colour and 1 for the end colour. */
function mixColors(start: Color, end: Color, fraction: number): string {
  const mix = (from: number, to: number) => from + (to - from) * fraction
  const red = Math.round(mix(start.r, end.r))
  const green = Math.round(mix(start.g, end.g))
  const blue = Math.round(mix(start.b, end.b))
  return `rgba(${red}, ${green}, ${blue}, ${mix(start.a, end.a)})`
}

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
  const gradients: string[] = []
  for (let i = 0; i + 1 < stops.length; i++) {
    for (let step = 0; step < steps - 1; step++) {
      gradients.push(mixColors(stops[i], stops[i + 1], step / (steps - 1)))
    }
  }
  return gradients
}
