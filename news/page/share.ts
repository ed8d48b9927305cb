/** Shares an article as a link, and an opinion as a link with a picture of its card. */
import { findBlock } from './dom'
import { doNativeMethod } from './host'

/**
 * Percent-encodes a text, then converts it to Base64. If the text was cut inside an emoji, half of the emoji is left,
 * which can't be encoded and is replaced.
 */
export const encodeText = (text: string) =>
  btoa(
    encodeURIComponent(text.replace(/[\ud800-\udbff][\udc00-\udfff]|[\ud800-\udfff]/g, (c) => (c[1] ? c : '\ufffd'))),
  )

type CardPainter = (card: HTMLElement) => Promise<HTMLCanvasElement>

export async function share(button: HTMLElement): Promise<void> {
  const { href = '', title = '', brief = '', pic = '' } = button.dataset
  const request = {
    brief: encodeText(brief),
    hrefText: href,
    title: encodeText(title),
    pic,
    type: document.querySelector('.analyst_detail_news') ? 2 : 1,
  } as const
  const card = findBlock('news_qua_box_app')?.querySelector<HTMLElement>('.news_qua_box')
  if (!card) {
    doNativeMethod('shearDetail', request)
    return
  }
  let shearUrl: string
  try {
    const paintCard = (window as { paintCard?: CardPainter }).paintCard
    if (!paintCard) throw new Error('The card painter has not loaded yet')
    shearUrl = (await paintCard(card)).toDataURL('image/png')
  } catch (failure) {
    console.warn('news_qua_box4', failure)
    return
  }
  doNativeMethod('shearAnalyst', { ...request, shearUrl })
}

/** Acts like a tap on the share button, for hosts with a share button of their own. */
export const clickShear = () => findBlock('btn_box')?.querySelector<HTMLElement>('.shear_btapp')?.click()
