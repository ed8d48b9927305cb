/**
 * Sample pictures that replace those of the app's maker: logos, backgrounds for the header of a
 * shared picture, and avatars.
 */

const svgPicture = (width: number, height: number, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${content}</svg>`

const logoPicture = (colour: string) =>
  svgPicture(
    142,
    16,
    `<path d="M1 14h3V7H1zM7 14h3V2H7zM13 14h3V9h-3z" fill="${colour}"/><text x="24" y="14" font-family="Arial" font-size="15" font-weight="bold" fill="${colour}">STAND-IN</text>`,
  )

const headerPicture = (colour: string) =>
  svgPicture(
    390,
    92,
    `<path d="M0 92l90-18 60 8 90-20 60 10 90-16v36z" fill="${colour}" opacity=".16"/><path d="M0 92l90-18 60 8 90-20 60 10 90-16" fill="none" stroke="${colour}" stroke-width="2"/>`,
  )

const avatarPicture = (background: string, colour: string) =>
  svgPicture(
    64,
    64,
    `<path d="M0 0h64v64H0z" fill="${background}"/><circle cx="32" cy="25" r="11" fill="${colour}"/><path d="M10 64a22 22 0 0144 0z" fill="${colour}"/>`,
  )

export const brandPictures: Readonly<Record<string, string | undefined>> = {
  'logo.svg': logoPicture('#b8960a'),
  'header.svg': headerPicture('#fbdc1b'),
  'ownLogo.svg': logoPicture('#3fac32'),
  'ownHeader.svg': headerPicture('#83ef75'),
  'avatar.svg': avatarPicture('#e4e6ea', '#a4a9b3'),
  'avatarDark.svg': avatarPicture('#26282d', '#5f646e'),
}
