/**
 * Writes the styles as the oldest web views read them. Components use logical properties and `gap` as if all did.
 *
 * - Old ones know `margin-inline-start` and its like: what names two sides at once becomes two.
 * - An inset becomes a physical one. Left or right follows the page's `dir`, by a rule for each.
 * - Without a `gap` between flexible items, figures would run into each other: there, the items get margins. What doesn't
 *   know it knows neither `ruby-position` (Chromium 84) nor `inset` (iOS 14.5).
 * - `:is()`, which they don't know, becomes a selector for each of its parts.
 * - Long words break wherever they must, which had another name.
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

/** Logical margins won't do for items: in Arabic, a figure's own start is at the left. */
const pages = [
  { page: '[dir="ltr"] ', start: 'left', end: 'right' },
  { page: '[dir="rtl"] ', start: 'right', end: 'left' },
]

/** A rule that lets its items wrap has to name their `gap` itself. */
function writeGap(rule: Rule): void {
  const styles: Record<string, string> = {}
  rule.walkDecls(({ prop, value }) => {
    styles[prop] = value
  })
  // A rule without a `display` of its own changes flexible items.
  if (styles.display === 'grid' || !(styles.gap || styles['column-gap'])) return
  const [down = '0px', sideways = down] = postcss.list.space(styles.gap ?? '')
  const across = styles['column-gap'] ?? sideways
  const write = (items: string, margin: (start: string, end: string) => string) =>
    (styles.direction === 'ltr' ? [{ ...pages[0], page: '' }] : pages)
      .map(({ page, start, end }) => {
        const selectors = rule.selectors.map((selector) => `${page}${selector} > ${items}`)
        return `${selectors} { ${margin(start, end)} }`
      })
      .join('')

  let margins: string
  if (styles['flex-direction'] === 'column') margins = write('* + *', () => `margin-top: ${down}`)
  else if (styles['flex-wrap'] === 'wrap')
    // Nobody knows which item begins a line: each keeps the distance to the next, and half of it to the lines above and below.
    margins =
      write('*', (_, end) => `margin-block: calc(${down} / 2); margin-${end}: ${across}`) +
      write('* + *', (start) => `margin-${start}: 0`) +
      write(':last-child:not(:first-child)', (_, end) => `margin-${end}: 0`)
  // An icon or a figure alone has a bare text beside it, on either side.
  else
    margins =
      write('* + *', (start) => `margin-${start}: ${across}`) +
      ['.icon', 'span.num']
        .map((item) => write(`${item}:only-child`, () => `margin-inline: calc(${across} / 2)`))
        .join('')
  rule.after(`@supports not ((ruby-position: over) or (inset: 0)) { ${margins} }`)
}

function writeParts(rule: Rule): void {
  const partsOf = (selector: string): string[] => {
    const [whole, parts] = /:is\(([^()]*)\)/.exec(selector) ?? []
    return whole ? postcss.list.comma(parts).flatMap((part) => partsOf(selector.replace(whole, part))) : [selector]
  }
  rule.selectors = rule.selectors.flatMap(partsOf)
}

function writeBreaks(rule: Rule): void {
  if (rule.some((node) => node.type === 'decl' && node.prop === 'overflow-wrap' && node.value === 'anywhere'))
    rule.after(`@supports not (overflow-wrap: anywhere) { ${rule.selector} { word-break: break-word } }`)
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
      styles.walkRules(writeParts)
      styles.walkRules(writeBreaks)
      styles.walkRules(writeGap)
      styles.walkRules(writeSides)
      // The UI kit brings its icons along, and names a stranger's server besides: a Content-Security-Policy reports that.
      styles.walkDecls('src', (source) => {
        source.value = source.value.replace(/,\s*url\(\/\/[^)]*\)\s*format\([^)]*\)/, '')
      })
      return { code: styles.toString(), map: null }
    },
  },
}
