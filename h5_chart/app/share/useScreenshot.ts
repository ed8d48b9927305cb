/** Saves a picture of the chart to the phone. */
import { env } from '../../env'
import { callNative } from '../host/bridge'
import { closeToast, showToast } from '../host/uiKit'
import { t } from '../locales/translator'
import { captureChart } from './captureChart'
import { createSharePicture } from './sharePicture'

const toastMs = 600

/**
 * Passes the picture to the host, which saves it. In "dev" mode there is no host, so the browser downloads the picture.
 */
export function saveImage(dataUrl: string, name = 'chart'): void {
  if (env.mode !== 'dev') callNative('saveImage', { base64: dataUrl })
  else Object.assign(document.createElement('a'), { href: dataUrl, download: `${name}.png` }).click()
  showToast({ type: 'success', message: t('chart.saveSuccess'), duration: toastMs })
}

async function saveScreenshot(): Promise<void> {
  // `duration: 0` shows this toast until the toast of `saveImage` replaces it.
  await showToast({ type: 'loading', message: t('chart.imgGenerate'), duration: 0, forbidClick: true })
  try {
    const picture = await createSharePicture(await captureChart())
    saveImage(picture.toDataURL('image/png'))
  } catch (error) {
    console.error(error)
    closeToast(true)
  }
}

export const useScreenshot = () => ({ screenshots: saveScreenshot })
