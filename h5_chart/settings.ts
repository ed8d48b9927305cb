/**
 * The settings of a build: addresses, keys and texts that depend on the back-end. They come from environment variables,
 * which `h5_chart/.env` describes. Never log them, because some are secret.
 */

/** The names of the environment variables, without their prefix `VITE_PROD_` or `VITE_TEST_`. */
const settingNames = [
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

/**
 * Settings that may be empty. Then another setting or a default text replaces them, or their feature is missing. The
 * first three are never used.
 */
const optionalSettings: readonly string[] = [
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

const hasByteLength =
  (...allowedLengths: number[]) =>
  (value: string) =>
    allowedLengths.includes(new TextEncoder().encode(value).length)

interface Format {
  readonly description: string
  readonly isValid: (value: string) => boolean
}

/**
 * The formats that settings must have. A wrong value breaks the page, or a
 * feature that is used later.
 */
const formats: { readonly [name in (typeof settingNames)[number]]?: Format } = {
  QUOTE_WS: { description: 'begins with ws:// or wss://', isValid: (value) => /^\s*wss?:/i.test(value) },
  // The page adds "/tick". If the setting already ends with it, no live prices arrive, and the page
  // requests a price every 3 s.
  TICK_WS: {
    description: 'begins with ws:// or wss://, ends with neither / nor /tick',
    isValid: (value) => /^\s*wss?:(?!.*\/(tick)?$)/i.test(value),
  },
  SIGN_DIGEST: {
    description: 'md5, sha1 or sha256',
    isValid: (value) => ['md5', 'MD5', 'sha1', 'sha256'].includes(value),
  },
  ORDER_KEY: { description: '16, 24 or 32 bytes', isValid: hasByteLength(16, 24, 32) },
  ORDER_IV: { description: '16 bytes', isValid: hasByteLength(16) },
}

export type Mode = 'dev' | 'test' | 'prod'
type Values = Readonly<Record<string, string | undefined>>

export interface Settings {
  /** Addresses of the two REST services and the two push services. */
  readonly tlApi: string
  readonly proxyApi: string
  readonly quoteWs: string
  readonly tickWs: string
  /**
   * Addresses of the service that images are uploaded to, and of the host that serves them. If empty, `tlApi` is used.
   */
  readonly uploadApi: string
  readonly imageHost: string
  readonly tlUUID: string
  readonly tlKey: string
  readonly tlVi: string
  /** Token for the push service while the user has no trading account. */
  readonly socketToken: string
  /**
   * Constant and algorithm for the signature of requests, key and IV for the encryption of orders. The
   * services must use the same.
   */
  readonly signConstant: string
  readonly signDigest: 'md5' | 'sha1' | 'sha256'
  readonly orderKey: string
  readonly orderIv: string
  /** Path on the quotes service that returns the events of an event marker. */
  readonly eventListPath: string
  /** Address of the web site that shows shared charts. */
  readonly shareLinkBase: string
  /**
   * Text and pictures for images of the chart that users share. The trading platform's own app shows `ownAppLogo` and
   * `ownAppHeader`, all other apps show those of the brand. The avatars are for users without a picture.
   */
  readonly shareSlogan: string
  readonly brandLogo: string
  readonly brandHeader: string
  readonly ownAppLogo: string
  readonly ownAppHeader: string
  readonly avatar: string
  readonly avatarDark: string
  /**
   * Codes that testers type into the page to show the debug console, to hide it, and to log the state of the stores.
   */
  readonly consoleShowCode: string
  readonly consoleHideCode: string
  readonly consoleStateCode: string
}

/**
 * Returns the names of the missing and invalid settings of a mode. An invalid one is followed by its required format.
 */
export function invalidSettings(mode: Mode, values: Values = import.meta.env): string[] {
  const invalidNames: string[] = []
  for (const name of settingNames) {
    const variable = prefixOf(mode) + name
    const value = values[variable]
    const format = formats[name]
    const isMissing = !value && !optionalSettings.includes(name)
    if (isMissing) invalidNames.push(variable)
    if (value && format && !format.isValid(value)) invalidNames.push(`${variable} (${format.description})`)
  }
  return invalidNames
}

export function settingsOf(mode: Mode, values: Values = import.meta.env): Settings {
  const readSetting = (name: (typeof settingNames)[number]) => values[prefixOf(mode) + name] ?? ''
  const digest = readSetting('SIGN_DIGEST')
  return {
    tlApi: readSetting('TL_API'),
    proxyApi: readSetting('PROXY_API'),
    quoteWs: readSetting('QUOTE_WS'),
    tickWs: readSetting('TICK_WS'),
    uploadApi: readSetting('UPLOAD_API'),
    imageHost: readSetting('IMAGE_HOST'),
    tlUUID: readSetting('TL_UUID'),
    tlKey: readSetting('TL_KEY'),
    tlVi: readSetting('TL_VI'),
    socketToken: readSetting('SOCKET_TOKEN'),
    signConstant: readSetting('SIGN_CONSTANT'),
    signDigest: digest === 'sha1' || digest === 'sha256' ? digest : 'md5',
    orderKey: readSetting('ORDER_KEY'),
    orderIv: readSetting('ORDER_IV'),
    eventListPath: readSetting('EVENT_LIST_PATH'),
    shareLinkBase: readSetting('SHARE_LINK_BASE'),
    shareSlogan: readSetting('SHARE_SLOGAN') || 'Lowest spreads and commissions',
    brandLogo: readSetting('BRAND_LOGO'),
    brandHeader: readSetting('BRAND_HEADER'),
    ownAppLogo: readSetting('OWN_APP_LOGO'),
    ownAppHeader: readSetting('OWN_APP_HEADER'),
    avatar: readSetting('AVATAR'),
    avatarDark: readSetting('AVATAR_DARK'),
    consoleShowCode: readSetting('CONSOLE_SHOW_CODE'),
    consoleHideCode: readSetting('CONSOLE_HIDE_CODE'),
    consoleStateCode: readSetting('CONSOLE_STATE_CODE'),
  }
}

/** The modes "dev" and "test" share their settings. */
function prefixOf(mode: Mode): string {
  return mode === 'prod' ? 'VITE_PROD_' : 'VITE_TEST_'
}
