/**
 * The SVG source of each emoji and sticker, by the path of its file. Loaded only by pages that run from local files.
 */
export const svgSources = import.meta.glob<string>('../../chartEmoji/*.svg', {
  query: '?raw',
  import: 'default',
  eager: true,
})
