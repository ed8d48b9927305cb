/** Creates the picture that users share: the brand, the user's name with the current time, and the framed chart. */
import { pageSettings } from '../../env'
import { _draw_round_rect } from '../../webchart/engine'
import { dateText } from '../format/bidiText'
import { DateFormat } from '../format/datePatterns'
import { useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { loadImage } from './remotePictures'

const margin = 20
const brandHeight = 112
const headerImageHeight = 92
const userRowHeight = 48
const avatarSize = 32

const colours = {
  light: { background: '#ffffff', text: '#222323', weakText: '#909595', frame: '#b9bbba' },
  dark: { background: '#111214', text: '#adb1b9', weakText: '#414347', frame: '#35373b' },
}

function loadImages() {
  const { isORV, isDark, isLogin, userInfo } = useMainStore()
  const { brandLogo, brandHeader, ownAppLogo, ownAppHeader, avatar, avatarDark } = pageSettings
  const defaultAvatar = isDark ? avatarDark : avatar
  return Promise.all([
    loadImage(isORV ? ownAppHeader : brandHeader),
    loadImage(isORV ? ownAppLogo : brandLogo),
    isLogin ? loadImage(userInfo.avatar || defaultAvatar) : undefined,
  ])
}

/** The canvas of the picture, with what is needed to place and colour texts and images. */
interface Picture {
  readonly ctx: CanvasRenderingContext2D
  /** In CSS pixels, as are all positions. */
  readonly width: number
  readonly isRtl: boolean
  readonly themeColours: typeof colours.light
}

export async function createSharePicture(chart: HTMLCanvasElement): Promise<HTMLCanvasElement> {
  const { isRtl, isDark, isLogin, userInfo } = useMainStore()
  const [header, logo, avatar] = await loadImages()
  const width = window.innerWidth
  const chartWidth = width - 2 * margin
  const chartHeight = (chartWidth / chart.width) * chart.height
  const chartTop = brandHeight + (isLogin ? userRowHeight : 0)
  const height = chartTop + chartHeight + margin

  const ctx = createContext(width, height)
  ctx.textBaseline = 'top'
  ctx.textAlign = isRtl ? 'right' : 'left'
  const themeColours = isDark ? colours.dark : colours.light
  ctx.fillStyle = themeColours.background
  ctx.fillRect(0, 0, width, height)

  const picture: Picture = { ctx, width, isRtl, themeColours }
  paintBrand(picture, header, logo)
  if (isLogin) paintUser(picture, userInfo.nickname ?? '', avatar)

  const frame = { x: margin, y: chartTop, w: chartWidth, h: chartHeight, r: 8 }
  _draw_round_rect(ctx, frame, { stroke: themeColours.frame })
  // The frame is still the current path, so this clips the chart to the frame.
  ctx.clip()
  ctx.drawImage(chart, margin, chartTop, chartWidth, chartHeight)
  return ctx.canvas
}

/** Creates a canvas with the resolution of the screen. The size is in CSS pixels. */
function createContext(width: number, height: number): CanvasRenderingContext2D {
  const canvas = document.createElement('canvas')
  const ctx = canvas.getContext('2d')
  if (!ctx) throw new Error('This browser paints no pictures.')
  const ratio = Math.max(window.devicePixelRatio, 1)
  canvas.width = width * ratio
  canvas.height = height * ratio
  ctx.scale(ratio, ratio)
  return ctx
}

/** Converts a distance from the start of a line to an x coordinate. On Arabic pages, lines start on the right. */
const mirrorIfRtl = ({ isRtl, width }: Picture, x: number, itemWidth = 0) => (isRtl ? width - x - itemWidth : x)

/** Paints the header image, the logo and the slogan. */
function paintBrand(picture: Picture, header?: HTMLImageElement, logo?: HTMLImageElement): void {
  const { ctx, width, isRtl, themeColours } = picture
  if (header) {
    ctx.save()
    if (isRtl) ctx.transform(-1, 0, 0, 1, width, 0)
    ctx.drawImage(header, 0, 0, width, headerImageHeight)
    ctx.restore()
  }
  if (logo) ctx.drawImage(logo, mirrorIfRtl(picture, 16, 142), 30, 142, 16)
  ctx.font = '12px Arial'
  ctx.fillStyle = themeColours.weakText
  ctx.fillText(pageSettings.shareSlogan, mirrorIfRtl(picture, 16), 50)
}

/** Paints the user's avatar in a circle, with the name and the current time beside it. */
function paintUser(picture: Picture, nickname: string, avatar?: HTMLImageElement): void {
  const { ctx, themeColours } = picture
  if (avatar) {
    const x = mirrorIfRtl(picture, margin, avatarSize)
    const radius = avatarSize / 2
    ctx.save()
    ctx.beginPath()
    ctx.arc(x + radius, brandHeight + radius, radius, 0, 2 * Math.PI)
    ctx.clip()
    ctx.drawImage(avatar, x, brandHeight, avatarSize, avatarSize)
    ctx.restore()
  }
  const textX = mirrorIfRtl(picture, 60)
  ctx.font = '14px Arial'
  ctx.fillStyle = themeColours.text
  ctx.fillText(nickname, textX, 114)
  ctx.font = '12px Arial'
  ctx.fillStyle = themeColours.weakText
  ctx.fillText(dateText(Date.now(), DateFormat.sharedPicture, useChartStore().curUtc?.value), textX, 132)
}
