/** The root font size that a window asks for. */
interface Screen {
  width: number
  height: number
}

/** In pixels, cut to four decimals. A design without a height goes by its width alone. */
export function rootFontSize(screen: Screen, design: Screen, designFontSize = 10): number {
  const byWidth = screen.width / design.width
  const scale = design.height ? Math.min(byWidth, screen.height / design.height) : byWidth
  // The inner rounding keeps a size like 10.35 from being cut to 10.3499.
  return Math.floor(Number((scale * designFontSize * 10_000).toFixed(4))) / 10_000
}
