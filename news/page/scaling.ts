/** Root scaling: 1 rem is 100 px on a page 375 px wide, and every size of the page is in rem. */

const DESIGN_WIDTH = 375
const WIDEST = 540

function declaredPixelRatio(): number {
  const viewport = document.querySelector('meta[name="viewport"]')?.getAttribute('content') ?? ''
  const scale = Number(/initial-scale=([\d.]+)/.exec(viewport)?.[1] ?? 1)
  return Math.floor(1 / scale) || 1
}

export function mainWidth(width?: number): void {
  const root = document.documentElement
  const dpr = declaredPixelRatio()
  const pageWidth = Math.min(width || root.getBoundingClientRect().width, WIDEST * dpr)
  const rem = (pageWidth * 100) / DESIGN_WIDTH
  root.setAttribute('data-dpr', String(dpr))
  root.style.fontSize = `${rem}px`
  root.style.setProperty('--fontSize', `${rem}px`)

  const host = window as { lib?: { flexible?: object } }
  host.lib ??= {}
  host.lib.flexible = {
    rem,
    dpr,
    refreshRem: () => mainWidth(width),
    rem2px: (value: number | string) => convert(value, 'rem', 'px', rem),
    px2rem: (value: number | string) => convert(value, 'px', 'rem', 1 / rem),
  }
  Object.assign(window, { rem, dpr })
}

const convert = (value: number | string, from: string, to: string, factor: number) =>
  typeof value === 'string' && value.endsWith(from)
    ? Number.parseFloat(value) * factor + to
    : Number.parseFloat(String(value)) * factor
