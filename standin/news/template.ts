/** Fills the template of a news page as a host does: each placeholder becomes a JavaScript literal. */

/** Returns a value as a JavaScript literal that can't end its script element, whatever text it contains. */
const toLiteral = (value: unknown) =>
  (JSON.stringify(value) ?? 'undefined').replace(
    /[<\u2028\u2029]/g,
    (c) => `\\u${c.charCodeAt(0).toString(16).padStart(4, '0')}`,
  )

export function fillTemplate(template: string, values: readonly unknown[]): string {
  const literals = values.map(toLiteral)
  return template.replace(/%s/g, () => literals.shift() ?? 'undefined')
}

/** The values that a host passes to a news page. */
export interface StartCall {
  news: unknown
  /** 1 iPhone, 2 Android. */
  phoneType: number
  langId: number
  /** Hours west of UTC. */
  utc: number
  /** Font size, from 1 to 6. */
  fontLevel: number
  /** Unit of an order’s results: 1 for points, 2 for pips. */
  pointPip: number
  /** 1 for the dark theme. */
  dark: number
  colors: { type: number; up: string; down: string; mainColor: string }
}

/** The template of each news page, and the values for its placeholders, in their order. */
export const pages = {
  article: {
    file: 'newsdetail.html',
    values: (c: StartCall) => [0, c.news, c.phoneType, c.langId, c.utc, 1, '', c.fontLevel, c.dark, c.colors, '', ''],
  },
  opinion: {
    file: 'analystNewsDetail.html',
    values: (c: StartCall) => [
      0,
      c.news,
      c.phoneType,
      c.langId,
      c.utc,
      '',
      c.fontLevel,
      c.pointPip,
      c.colors,
      c.dark,
      '',
      '',
    ],
  },
}
