/** The host's side of a news page file: a template whose places take script literals. */

/** A value as a script literal that can stand inside a script element, whatever the text in it. */
const literal = (value: unknown) =>
  (JSON.stringify(value) ?? 'undefined').replace(
    /[<\u2028\u2029]/g,
    (c) => `\\u${c.charCodeAt(0).toString(16).padStart(4, '0')}`,
  )

export function fillTemplate(template: string, values: readonly unknown[]): string {
  const rest = values.map(literal)
  return template.replace(/%s/g, () => rest.shift() ?? 'undefined')
}

/** The start call's values in the order that each page takes them. */
export interface StartCall {
  news: unknown
  /** 1 iPhone, 2 Android. */
  phoneType: number
  langId: number
  /** Hours west of UTC. */
  utc: number
  /** 1 to 6. */
  fontLevel: number
  /** 1 points, 2 pips. */
  pointPip: number
  /** 1 is dark. */
  dark: number
  colors: { type: number; up: string; down: string; mainColor: string }
}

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
