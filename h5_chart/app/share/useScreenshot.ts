/** Saves a picture of the chart to the phone. */
import { env } from '../../env'
import { callNative } from '../host/bridge'
import { closeToast, showToast } from '../host/uiKit'
import { t } from '../locales/translator'
import { chartPicture } from './captureChart'
import { sharePicture } from './sharePicture'

const toastTime = 600

/** Hands it to the host, and tells so. Without a host around the page, it goes to the browser's downloads. */
export function saveImage(base64: string): void {
  if (env.mode !== 'dev') callNative('saveImage', { base64 })
  else Object.assign(document.createElement('a'), { href: base64, download: 'screenshot.png' }).click()
  showToast({ type: 'success', message: t('chart.saveSuccess'), duration: toastTime })
}

async function screenshots(): Promise<void> {
  await showToast({ type: 'loading', message: t('chart.imgGenerate'), duration: 0, forbidClick: true })
  try {
    const picture = await sharePicture(await chartPicture())
    saveImage(picture.toDataURL('image/png'))
  } catch (error) {
    console.error(error)
    closeToast(true)
  }
}

export const useScreenshot = () => ({ screenshots })
