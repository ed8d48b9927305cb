/** On which kind of device the page runs. Read once, when the page loads. */

export const isIOS = /iPhone|iPod|iPad/i.test(navigator.userAgent)

/** The page runs from local files inside an iPhone host, which keeps all of them in one folder. */
export const isIosEnv = isIOS && !window.location.href.startsWith('http')

/** Where emoji and stickers lie, seen from the page. */
export const webchart_emoji_base_url = isIosEnv ? '' : 'webchart/chartEmoji/'
