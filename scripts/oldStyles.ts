/**
 * Writes the styles as the oldest web views read them. Components use logical properties and `gap` as if all did.
 *
 * - Old ones know `margin-inline-start` and its like: what names two sides at once becomes two.
 * - An inset becomes a physical one. Left or right follows the page's `dir`, by a rule for each.
 * - Without a `gap` between flexible items, figures would run into each other: there, the items get margins. What doesn't
 *   know it knows neither `ruby-position` (Chromium 84) nor `inset` (iOS 14.5).
 * - What depends on a container's width depends on the window's.
 */
import postcss, { type AtRule, type Declaration, type Rule } from 'postcss'
import type { Plugin } from 'vite'

/** In a page that is read from the left, and in one from the right. */
const physical: Readonly<Record<string, readonly [ltr: string, rtl: string]>> = {
  'inset-block-start': ['top', 'top'],
  'inset-block-end': ['bottom', 'bottom'],
  'inset-inline-start': ['left', 'right'],
  'inset-inline-end': ['right', 'left'],
}

/** The properties that one stands for, each with its value. */
function sidesOf({ prop, value }: Declaration): [string, string][] {
  if (prop === 'inset') {
    const [top, right = top, bottom = top, left = right] = postcss.list.space(value)
    return Object.entries({ top, right, bottom, left })
  }
  if (!/(block|inline)$/.test(prop)) return [[prop, value]]
  const [start, end = start] = prop.startsWith('border') ? [value] : postcss.list.space(value)
  return Object.entries({ [`${prop}-start`]: start, [`${prop}-end`]: end })
}

function writeSides(rule: Rule): void {
  const [ltr, rtl] = ['ltr', 'rtl'].map((dir) =>
    postcss.rule({ selectors: rule.selectors.map((selector) => `[dir="${dir}"] ${selector}`) }),
  )
  rule.walkDecls(/^(inset|(margin|padding|border)-(block|inline)$)/, (declaration) => {
    for (const [name, value] of sidesOf(declaration)) {
      const [prop, turned] = physical[name] ?? [name, name]
      if (prop === turned) declaration.before({ prop, value })
      else {
        ltr.append({ prop, value })
        rtl.append({ prop: turned, value })
      }
    }
    declaration.remove()
  })
  if (ltr.nodes.length > 0) rule.after([ltr, rtl])
}

/** Half of a gap on both sides of each item is the same in every direction, and also keeps a bare text at a distance. */
function writeGap(rule: Rule): void {
  const styles: Record<string, string> = {}
  rule.walkDecls(({ prop, value }) => {
    styles[prop] = value
  })
  // A rule without a `display` of its own changes flexible items.
  if (styles.display === 'grid') return
  const [rowGap, columnGap = rowGap] = postcss.list.space(styles.gap ?? '')
  const isColumn = styles['flex-direction'] === 'column'
  const gap = isColumn ? rowGap : (styles['column-gap'] ?? columnGap)
  if (!gap) return
  const items = rule.selectors.map((selector) => `${selector} > *`)
  const margin = `margin-${isColumn ? 'block' : 'inline'}: calc(${gap} / 2)`
  rule.after(`@supports not ((ruby-position: over) or (inset: 0)) { ${items} { ${margin} } }`)
}

/** Sheets are as wide as an upright phone. Who can't ask for their width can't ask with `:has()` either. */
function writeContainer(container: AtRule): void {
  const rules = String(container.nodes?.join('')).replace(/:has\([^()]*\)/g, '')
  const width = container.params.replaceAll('inline-size', 'width')
  container.after(`@supports not (container-type: inline-size) { @media ${width} { ${rules} } }`)
}

/** Stands after the plugin that gives components selectors of their own. */
export const oldStyles: Plugin = {
  name: 'old-styles',
  apply: 'build',
  transform: {
    filter: { id: /\.css$/ },
    handler(code) {
      const styles = postcss.parse(code)
      styles.walkAtRules('container', writeContainer)
      styles.walkRules(writeGap)
      styles.walkRules(writeSides)
      return { code: styles.toString(), map: null }
    },
  },
}
