/** Scales the page with its width: 1 rem is 100 px on a page of 375 px, and most sizes of the page are in rem. */

const DESIGN_WIDTH = 375
const MAX_PAGE_WIDTH = 540

/** Returns the pixel ratio for the scale in the viewport tag, such as 2 for a scale of 0.5. */
function declaredPixelRatio(): number {
  const viewport = document.querySelector('meta[name="viewport"]')?.getAttribute('content') ?? ''
  const scale = Number(/initial-scale=([\d.]+)/.exec(viewport)?.[1] ?? 1)
  return Math.floor(1 / scale) || 1
}

/** Sets the root font size for a page of this width in px. By default, uses the width of the root element. */
export function mainWidth(width?: number): void {
  const root = document.documentElement
  const dpr = declaredPixelRatio()
  const pageWidth = Math.min(width || root.getBoundingClientRect().width, MAX_PAGE_WIDTH * dpr)
  const rem = (pageWidth * 100) / DESIGN_WIDTH
  root.setAttribute('data-dpr', String(dpr))
  root.style.fontSize = `${rem}px`
  root.style.setProperty('--fontSize', `${rem}px`)

  const globals = window as { lib?: { flexible?: object } }
  globals.lib ??= {}
  globals.lib.flexible = {
    rem,
    dpr,
    refreshRem: () => mainWidth(width),
    rem2px: (value: number | string) => convertLength(value, 'rem', 'px', rem),
    px2rem: (value: number | string) => convertLength(value, 'px', 'rem', 1 / rem),
  }
  Object.assign(window, { rem, dpr })
}

const convertLength = (value: number | string, fromUnit: string, toUnit: string, factor: number) =>
  typeof value === 'string' && value.endsWith(fromUnit)
    ? Number.parseFloat(value) * factor + toUnit
    : Number.parseFloat(String(value)) * factor
