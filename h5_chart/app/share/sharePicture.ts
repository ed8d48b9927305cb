/** Lays out the picture that a trader passes on: the brand, who took it and when, and the framed chart. */
import { pageSettings } from '../../env'
import { _draw_round_rect } from '../../webchart/engine'
import { dateText } from '../format/bidiText'
import { useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { loadImage } from './remotePictures'

const margin = 20
const headHeight = 112
const headerHeight = 92
const userHeight = 48
const avatarSize = 32

const colours = {
  light: { ground: '#ffffff', name: '#222323', note: '#909595', frame: '#b9bbba' },
  dark: { ground: '#111214', name: '#adb1b9', note: '#414347', frame: '#35373b' },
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

export async function sharePicture(chart: HTMLCanvasElement): Promise<HTMLCanvasElement> {
  const { isRtl, isDark, isLogin, userInfo } = useMainStore()
  const [header, logo, avatar] = await loadImages()
  const colour = isDark ? colours.dark : colours.light
  const width = window.innerWidth
  const chartWidth = width - 2 * margin
  const chartHeight = (chartWidth / chart.width) * chart.height
  const top = headHeight + (isLogin ? userHeight : 0)
  const height = top + chartHeight + margin

  const canvas = document.createElement('canvas')
  const ctx = canvas.getContext('2d')
  if (!ctx) throw new Error('This browser paints no pictures.')
  const ratio = Math.max(window.devicePixelRatio, 1)
  canvas.width = width * ratio
  canvas.height = height * ratio
  ctx.scale(ratio, ratio)
  ctx.textBaseline = 'top'
  ctx.textAlign = isRtl ? 'right' : 'left'
  /** Places are told from where reading begins. */
  const fromStart = (x: number, ownWidth = 0) => (isRtl ? width - x - ownWidth : x)
  const write = (text: string, x: number, y: number, size: number, fillStyle: string) => {
    Object.assign(ctx, { font: `${size}px Arial`, fillStyle })
    ctx.fillText(text, fromStart(x), y)
  }

  ctx.fillStyle = colour.ground
  ctx.fillRect(0, 0, width, height)
  if (header) {
    ctx.save()
    if (isRtl) ctx.transform(-1, 0, 0, 1, width, 0)
    ctx.drawImage(header, 0, 0, width, headerHeight)
    ctx.restore()
  }
  if (logo) ctx.drawImage(logo, fromStart(16, 142), 30, 142, 16)
  write(pageSettings.shareSlogan, 16, 50, 12, colour.note)

  if (isLogin) {
    if (avatar) {
      const x = fromStart(margin, avatarSize)
      ctx.save()
      ctx.beginPath()
      ctx.arc(x + avatarSize / 2, headHeight + avatarSize / 2, avatarSize / 2, 0, 2 * Math.PI)
      ctx.clip()
      ctx.drawImage(avatar, x, headHeight, avatarSize, avatarSize)
      ctx.restore()
    }
    write(userInfo.nickname ?? '', 60, 114, 14, colour.name)
    write(dateText(Date.now(), 19, useChartStore().curUtc?.value), 60, 132, 12, colour.note)
  }

  _draw_round_rect(ctx, { x: margin, y: top, w: chartWidth, h: chartHeight, r: 8 }, { stroke: colour.frame })
  // The frame is still the path.
  ctx.clip()
  ctx.drawImage(chart, margin, top, chartWidth, chartHeight)
  return canvas
}
