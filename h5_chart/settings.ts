/**
 * The settings that the build's environment files give the page, typed, one record for each mode. Whatever differs
 * between back-ends stands here and nowhere else. None of it is ever logged.
 */

const endings = [
  'TL_API',
  'PROXY_API',
  'QUOTE_WS',
  'TICK_WS',
  'UPLOAD_API',
  'IMAGE_HOST',
  'TL_UUID',
  'TL_KEY',
  'TL_VI',
  'SOCKET_TOKEN',
  'SIGN_CONSTANT',
  'SIGN_DIGEST',
  'ORDER_KEY',
  'ORDER_IV',
  'EVENT_LIST_PATH',
  'SHARE_LINK_BASE',
  'SHARE_SLOGAN',
  'BRAND_LOGO',
  'BRAND_HEADER',
  'OWN_APP_LOGO',
  'OWN_APP_HEADER',
  'AVATAR',
  'AVATAR_DARK',
  'CONSOLE_SHOW_CODE',
  'CONSOLE_HIDE_CODE',
  'CONSOLE_STATE_CODE',
] as const

/** Left empty, these follow another setting, or what they are for isn't there. Nothing reads the first three. */
const mayBeEmpty: readonly string[] = [
  'TL_UUID',
  'TL_KEY',
  'TL_VI',
  'UPLOAD_API',
  'IMAGE_HOST',
  'SHARE_SLOGAN',
  'CONSOLE_SHOW_CODE',
  'CONSOLE_HIDE_CODE',
  'CONSOLE_STATE_CODE',
]

const hasBytes =
  (...counts: number[]) =>
  (value: string) =>
    counts.includes(new TextEncoder().encode(value).length)

/** Any other value breaks what a trader comes to later, or the whole page. */
const forms: { readonly [ending in (typeof endings)[number]]?: readonly [string, (value: string) => boolean] } = {
  QUOTE_WS: ['begins with ws:// or wss://', (value) => /^\s*wss?:/i.test(value)],
  // The page adds "/tick". Twice, that finds no prices: one is asked for every 3 s instead.
  TICK_WS: [
    'begins with ws:// or wss://, ends with neither / nor /tick',
    (value) => /^\s*wss?:(?!.*\/(tick)?$)/i.test(value),
  ],
  SIGN_DIGEST: ['md5, sha1 or sha256', (value) => ['md5', 'MD5', 'sha1', 'sha256'].includes(value)],
  ORDER_KEY: ['16, 24 or 32 bytes', hasBytes(16, 24, 32)],
  ORDER_IV: ['16 bytes', hasBytes(16)],
}

export type Mode = 'dev' | 'test' | 'prod'
type Values = Readonly<Record<string, string | undefined>>

export interface Settings {
  /** Base addresses of the two REST services and of the two push sockets. */
  readonly tlApi: string
  readonly proxyApi: string
  readonly quoteWs: string
  readonly tickWs: string
  /** Image upload service and the host that serves the images; empty: the address of `tlApi`. */
  readonly uploadApi: string
  readonly imageHost: string
  readonly tlUUID: string
  readonly tlKey: string
  readonly tlVi: string
  /** Token of the quote socket while no trading account is known. */
  readonly socketToken: string
  /** Shared with the services: how requests are signed and how an order is encrypted. */
  readonly signConstant: string
  readonly signDigest: 'md5' | 'sha1' | 'sha256'
  readonly orderKey: string
  readonly orderIv: string
  /** Where the quotes service lists the events behind a marker. */
  readonly eventListPath: string
  /** The web site that shows shared charts. */
  readonly shareLinkBase: string
  /** What stands on a picture of the chart: a line, the pictures of the usual apps and of the platform's own, and a face for users without one. */
  readonly shareSlogan: string
  readonly brandLogo: string
  readonly brandHeader: string
  readonly ownAppLogo: string
  readonly ownAppHeader: string
  readonly avatar: string
  readonly avatarDark: string
  /** What a tester types to see the page's own console, to hide it, and to write the state of the stores into it. */
  readonly consoleShowCode: string
  readonly consoleHideCode: string
  readonly consoleStateCode: string
}

/** The names for which a mode has no value, and those whose value can't be right, with the form that it needs. */
export function unfitSettings(mode: Mode, values: Values = import.meta.env): string[] {
  return endings.flatMap((ending) => {
    const name = prefixOf(mode) + ending
    const value = values[name]
    if (!value) return mayBeEmpty.includes(ending) ? [] : name
    const [form, fits] = forms[ending] ?? []
    return !fits || fits(value) ? [] : `${name} (${form})`
  })
}

export function settingsOf(mode: Mode, values: Values = import.meta.env): Settings {
  const read = (ending: (typeof endings)[number]) => values[prefixOf(mode) + ending] ?? ''
  const digest = read('SIGN_DIGEST')
  return {
    tlApi: read('TL_API'),
    proxyApi: read('PROXY_API'),
    quoteWs: read('QUOTE_WS'),
    tickWs: read('TICK_WS'),
    uploadApi: read('UPLOAD_API'),
    imageHost: read('IMAGE_HOST'),
    tlUUID: read('TL_UUID'),
    tlKey: read('TL_KEY'),
    tlVi: read('TL_VI'),
    socketToken: read('SOCKET_TOKEN'),
    signConstant: read('SIGN_CONSTANT'),
    signDigest: digest === 'sha1' || digest === 'sha256' ? digest : 'md5',
    orderKey: read('ORDER_KEY'),
    orderIv: read('ORDER_IV'),
    eventListPath: read('EVENT_LIST_PATH'),
    shareLinkBase: read('SHARE_LINK_BASE'),
    shareSlogan: read('SHARE_SLOGAN') || 'Lowest spreads and commissions',
    brandLogo: read('BRAND_LOGO'),
    brandHeader: read('BRAND_HEADER'),
    ownAppLogo: read('OWN_APP_LOGO'),
    ownAppHeader: read('OWN_APP_HEADER'),
    avatar: read('AVATAR'),
    avatarDark: read('AVATAR_DARK'),
    consoleShowCode: read('CONSOLE_SHOW_CODE'),
    consoleHideCode: read('CONSOLE_HIDE_CODE'),
    consoleStateCode: read('CONSOLE_STATE_CODE'),
  }
}

/** "dev" and "test" share one back-end. */
function prefixOf(mode: Mode): string {
  return mode === 'prod' ? 'VITE_PROD_' : 'VITE_TEST_'
}
