/** Every screen, and the taps that open it: `screens.gallery.ts` takes their pictures. A new screen joins with a line. */
import type { ChartPage } from '../e2e/chartPage'

interface Screen {
  readonly name: string
  /** How the page is opened, where it isn't in full screen. */
  readonly more?: Readonly<Record<string, string>>
  open(chart: ChartPage): Promise<unknown>
}

export const screens: readonly Screen[] = [
  { name: 'chart', open: async () => {} },
  { name: 'chart in the page', more: {}, open: async () => {} },
]
