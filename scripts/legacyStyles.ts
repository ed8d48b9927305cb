/**
 * Adapts the styles to the oldest supported web views, so that components can use modern CSS:
 * - Properties for two sides, such as `margin-inline`, become one property for each side.
 * - Logical insets become `left` and `right`, with one rule for each writing direction.
 * - `gap` between flexible items also becomes margins.
 * - `:is()` becomes a selector for each of its alternatives.
 * - `overflow-wrap: anywhere` also becomes `word-break: break-word`.
 * - Queries for the width of a container also become queries for the width of the window.
 */
import postcss, { type AtRule, type Declaration, type Rule } from 'postcss'
import type { Plugin } from 'vite'

/**
 * The physical properties for logical insets: on pages written from left to right, and on pages
 * written from right to left.
 */
const physicalProperties: Readonly<Record<string, readonly [ltr: string, rtl: string]>> = {
  'inset-block-start': ['top', 'top'],
  'inset-block-end': ['bottom', 'bottom'],
  'inset-inline-start': ['left', 'right'],
  'inset-inline-end': ['right', 'left'],
}

/** Splits a property for several sides into properties for one side each. Returns their names and values. */
function splitSides({ prop, value }: Declaration): [string, string][] {
  if (prop === 'inset') {
    const [top, right = top, bottom = top, left = right] = postcss.list.space(value)
    return Object.entries({ top, right, bottom, left })
  }
  if (!/(block|inline)$/.test(prop)) return [[prop, value]]
  const [start, end = start] = prop.startsWith('border') ? [value] : postcss.list.space(value)
  return Object.entries({ [`${prop}-start`]: start, [`${prop}-end`]: end })
}

/** Replaces properties for several sides by one property for each side, and logical insets by physical ones. */
function replaceLogicalSides(rule: Rule): void {
  const [ltrRule, rtlRule] = ['ltr', 'rtl'].map((dir) =>
    postcss.rule({ selectors: rule.selectors.map((selector) => `[dir="${dir}"] ${selector}`) }),
  )
  rule.walkDecls(/^(inset|(margin|padding|border)-(block|inline)$)/, (declaration) => {
    for (const [name, value] of splitSides(declaration)) {
      const [prop, rtlProp] = physicalProperties[name] ?? [name, name]
      if (prop === rtlProp) declaration.before({ prop, value })
      else {
        ltrRule.append({ prop, value })
        rtlRule.append({ prop: rtlProp, value })
      }
    }
    declaration.remove()
  })
  if (ltrRule.nodes.length > 0) rule.after([ltrRule, rtlRule])
}

/**
 * For each writing direction of the page, the physical sides at the start and at the end of an item. Logical
 * margins would be wrong, because they follow the direction of the item: a number on an Arabic page is still
 * written from left to right.
 */
const directions = [
  { prefix: '[dir="ltr"] ', start: 'left', end: 'right' },
  { prefix: '[dir="rtl"] ', start: 'right', end: 'left' },
]

/**
 * Adds margins between the items of a flexbox, for web views that support `gap` only in grids. Otherwise, numbers would
 * touch each other. If the items can wrap, `flex-wrap` and `gap` must be in the same rule.
 */
function addGapMargins(rule: Rule): void {
  const styles: Record<string, string> = {}
  rule.walkDecls(({ prop, value }) => {
    styles[prop] = value
  })
  // Includes rules without `display`, because they may apply to a flexbox, too.
  if (styles.display === 'grid' || !(styles.gap || styles['column-gap'])) return
  const [rowGap = '0px', secondGap = rowGap] = postcss.list.space(styles.gap ?? '')
  const columnGap = styles['column-gap'] ?? secondGap
  const createRules = (itemSelector: string, marginStyle: (start: string, end: string) => string) =>
    (styles.direction === 'ltr' ? [{ ...directions[0], prefix: '' }] : directions)
      .map(({ prefix, start, end }) => {
        const selectors = rule.selectors.map((selector) => `${prefix}${selector} > ${itemSelector}`)
        return `${selectors} { ${marginStyle(start, end)} }`
      })
      .join('')

  let margins: string
  if (styles['flex-direction'] === 'column') margins = createRules('* + *', () => `margin-top: ${rowGap}`)
  else if (styles['flex-wrap'] === 'wrap')
    // CSS can't select the first item of a line. So each item has the column gap at its end, and half of the
    // row gap above and below.
    margins =
      createRules('*', (_, end) => `margin-block: calc(${rowGap} / 2); margin-${end}: ${columnGap}`) +
      createRules('* + *', (start) => `margin-${start}: 0`) +
      createRules(':last-child:not(:first-child)', (_, end) => `margin-${end}: 0`)
  // An icon or a number that is the only element stands beside plain text, which can't have margins. So the element
  // gets half of the gap on each side.
  else
    margins =
      createRules('* + *', (start) => `margin-${start}: ${columnGap}`) +
      ['.icon', 'span.num']
        .map((item) => createRules(`${item}:only-child`, () => `margin-inline: calc(${columnGap} / 2)`))
        .join('')
  // CSS can't test whether `gap` works in a flexbox. But web views in which it doesn't work support neither
  // `ruby-position` (Chromium 84) nor `inset` (iOS 14.5).
  rule.after(`@supports not ((ruby-position: over) or (inset: 0)) { ${margins} }`)
}

/** Replaces each selector that contains `:is()` by one selector for each alternative. */
function replaceIsSelectors(rule: Rule): void {
  const expandSelector = (selector: string): string[] => {
    const [matchedPart, alternatives] = /:is\(([^()]*)\)/.exec(selector) ?? []
    return matchedPart
      ? postcss.list
          .comma(alternatives)
          .flatMap((alternative) => expandSelector(selector.replace(matchedPart, alternative)))
      : [selector]
  }
  rule.selectors = rule.selectors.flatMap(expandSelector)
}

/** Adds the older name of `overflow-wrap: anywhere`. */
function addWordBreak(rule: Rule): void {
  if (rule.some((node) => node.type === 'decl' && node.prop === 'overflow-wrap' && node.value === 'anywhere'))
    rule.after(`@supports not (overflow-wrap: anywhere) { ${rule.selector} { word-break: break-word } }`)
}

/**
 * Adds a media query for web views that don't support container queries. Sheets are as wide as the window of an
 * upright phone, so the query can ask for the width of the window. Removes `:has()`, because most of these web views
 * don't support it either.
 */
function addMediaQuery(containerRule: AtRule): void {
  const styles = String(containerRule.nodes?.join('')).replace(/:has\([^()]*\)/g, '')
  const condition = containerRule.params.replaceAll('inline-size', 'width')
  containerRule.after(`@supports not (container-type: inline-size) { @media ${condition} { ${styles} } }`)
}

/**
 * Must be listed after the plugin for Vue, which adds attributes such as `[data-v-…]` to the selectors of components.
 */
export const legacyStyles: Plugin = {
  name: 'legacy-styles',
  apply: 'build',
  transform: {
    filter: { id: /\.css$/ },
    handler(code) {
      const styles = postcss.parse(code)
      styles.walkAtRules('container', addMediaQuery)
      styles.walkRules(replaceIsSelectors)
      styles.walkRules(addWordBreak)
      styles.walkRules(addGapMargins)
      styles.walkRules(replaceLogicalSides)
      // Removes a link to another web site from the icon font of the UI kit. The font is already included, and a
      // Content-Security-Policy would report the link.
      styles.walkDecls('src', (fontSource) => {
        fontSource.value = fontSource.value.replace(/,\s*url\(\/\/[^)]*\)\s*format\([^)]*\)/, '')
      })
      return { code: styles.toString(), map: null }
    },
  },
}
