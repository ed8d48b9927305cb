/** Sharing: an article goes as its link, an opinion with a picture of its card. */
import { frameBlock } from './dom'
import { doNativeMethod } from './host'

/** Base64 of the percent-encoded text. Half a character pair, left by a text cut short, could not be encoded. */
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
  const card = frameBlock('news_qua_box_app')?.querySelector<HTMLElement>('.news_qua_box')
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

/** As a tap on the share button, for a host that has a button of its own. */
export const clickShear = () => frameBlock('btn_box')?.querySelector<HTMLElement>('.shear_btapp')?.click()
