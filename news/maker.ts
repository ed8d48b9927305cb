/** The company that makes the app. The pages name it in the copyright notice, and as the source of news and data. */
export const maker = 'Vornik Ltd.'
export const makerInArabic = 'فورنيك المحدودة'
