/** Every emoji and sticker as text, by its file; only pages that run from local files load this. */
export const pictureTexts = import.meta.glob<string>('../../chartEmoji/*.svg', {
  query: '?raw',
  import: 'default',
  eager: true,
})
