/** Detects the device once, when the page loads. */

/**
 * Whether the page runs on an iPhone or iPad. Most iPads identify as a Mac, but their apps have message handlers, which
 * exist before the page loads.
 */
export const isIOS = /iPhone|iPod|iPad/i.test(navigator.userAgent) || Boolean(Object(window).webkit?.messageHandlers)

/** Whether the page runs from local files in an iPhone app, which keeps all files in one folder. */
export const isIosEnv = isIOS && !window.location.href.startsWith('http')

/** Folder of the emoji and stickers, relative to the page. */
export const webchart_emoji_base_url = isIosEnv ? '' : 'webchart/chartEmoji/'
