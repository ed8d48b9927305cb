/** Creates the picture that users share: the brand, the user's name with the current time, and the framed chart. */
import { pageSettings } from '../../env'
import { _draw_round_rect } from '../../webchart/engine'
import { dateText } from '../format/bidiText'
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
  return Promise.all([
    loadImage(isORV ? ownAppHeader : brandHeader),
    loadImage(isORV ? ownAppLogo : brandLogo),
    isLogin ? loadImage(userInfo.avatar || (isDark ? avatarDark : avatar)) : undefined,
  ])
}

export async function createSharePicture(chart: HTMLCanvasElement): Promise<HTMLCanvasElement> {
  const { isRtl, isDark, isLogin, userInfo } = useMainStore()
  const [header, logo, avatar] = await loadImages()
  const themeColours = isDark ? colours.dark : colours.light
  const width = window.innerWidth
  const chartWidth = width - 2 * margin
  const chartHeight = (chartWidth / chart.width) * chart.height
  const chartTop = brandHeight + (isLogin ? userRowHeight : 0)
  const height = chartTop + chartHeight + margin

  const canvas = document.createElement('canvas')
  const ctx = canvas.getContext('2d')
  if (!ctx) throw new Error('This browser paints no pictures.')
  const ratio = Math.max(window.devicePixelRatio, 1)
  canvas.width = width * ratio
  canvas.height = height * ratio
  ctx.scale(ratio, ratio)
  ctx.textBaseline = 'top'
  ctx.textAlign = isRtl ? 'right' : 'left'
  /** Converts a distance from the start of a line to an x coordinate. On Arabic pages, lines start on the right. */
  const mirrorIfRtl = (x: number, itemWidth = 0) => (isRtl ? width - x - itemWidth : x)
  const drawText = (text: string, x: number, y: number, fontSize: number, fillStyle: string) => {
    Object.assign(ctx, { font: `${fontSize}px Arial`, fillStyle })
    ctx.fillText(text, mirrorIfRtl(x), y)
  }

  ctx.fillStyle = themeColours.background
  ctx.fillRect(0, 0, width, height)
  if (header) {
    ctx.save()
    if (isRtl) ctx.transform(-1, 0, 0, 1, width, 0)
    ctx.drawImage(header, 0, 0, width, headerImageHeight)
    ctx.restore()
  }
  if (logo) ctx.drawImage(logo, mirrorIfRtl(16, 142), 30, 142, 16)
  drawText(pageSettings.shareSlogan, 16, 50, 12, themeColours.weakText)

  if (isLogin) {
    if (avatar) {
      const x = mirrorIfRtl(margin, avatarSize)
      ctx.save()
      ctx.beginPath()
      ctx.arc(x + avatarSize / 2, brandHeight + avatarSize / 2, avatarSize / 2, 0, 2 * Math.PI)
      ctx.clip()
      ctx.drawImage(avatar, x, brandHeight, avatarSize, avatarSize)
      ctx.restore()
    }
    drawText(userInfo.nickname ?? '', 60, 114, 14, themeColours.text)
    drawText(dateText(Date.now(), 19, useChartStore().curUtc?.value), 60, 132, 12, themeColours.weakText)
  }

  _draw_round_rect(ctx, { x: margin, y: chartTop, w: chartWidth, h: chartHeight, r: 8 }, { stroke: themeColours.frame })
  // The frame is still the current path, so this clips the chart to the frame.
  ctx.clip()
  ctx.drawImage(chart, margin, chartTop, chartWidth, chartHeight)
  return canvas
}
