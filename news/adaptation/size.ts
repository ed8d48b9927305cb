/** Calculates the root font size for `adaptation.ts`. */
interface Size {
  width: number
  height: number
}

/**
 * Returns the font size that fits the design to the screen, in px with four decimals. If the design has no height, only
 * the width counts.
 */
export function rootFontSize(screen: Size, design: Size, designFontSize = 10): number {
  const widthScale = screen.width / design.width
  const scale = design.height ? Math.min(widthScale, screen.height / design.height) : widthScale
  // Rounds first, because a size such as 9.024 could otherwise be cut to 9.0239.
  return Math.floor(Number((scale * designFontSize * 10_000).toFixed(4))) / 10_000
}
