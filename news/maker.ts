/** Who makes the app: named in the notice of rights and as the source of news and data. */
export const maker = 'Vornik Ltd.'
export const makerInArabic = 'فورنيك المحدودة'
