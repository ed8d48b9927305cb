/** On which kind of device the page runs. Read once, when the page loads. */

/** Most iPads call themselves a Mac. Their app is reached like that of an iPhone, and is there before the page. */
export const isIOS = /iPhone|iPod|iPad/i.test(navigator.userAgent) || Boolean(Object(window).webkit?.messageHandlers)

/** The page runs from local files inside an iPhone host, which keeps all of them in one folder. */
export const isIosEnv = isIOS && !window.location.href.startsWith('http')

/** Where emoji and stickers lie, seen from the page. */
export const webchart_emoji_base_url = isIosEnv ? '' : 'webchart/chartEmoji/'
