/** The phone that the whole-page tests hold: Chromium at phone size, with touch and a dense screen. */
import { type BrowserContextOptions, chromium } from 'playwright'

export const launchBrowser = (...args: string[]) =>
  chromium.launch({
    executablePath: process.env.CHROMIUM_PATH,
    args: [
      '--disable-background-networking',
      '--disable-component-update',
      // A page that is given no addresses would find the services of an open `npm start`.
      '--host-resolver-rules=MAP *:8790 ~NOTFOUND',
      ...args,
    ],
  })

export const phone: BrowserContextOptions = {
  viewport: { width: 390, height: 844 },
  deviceScaleFactor: 3,
  hasTouch: true,
  isMobile: true,
  locale: 'en-US',
  timezoneId: 'UTC',
}
