/** Starts Chromium for the end-to-end tests, and gives its pages the screen and touch input of a phone. */
import { type BrowserContextOptions, chromium } from 'playwright'

export const launchBrowser = (...args: string[]) =>
  chromium.launch({
    executablePath: process.env.CHROMIUM_PATH,
    args: [
      '--disable-background-networking',
      '--disable-component-update',
      // Blocks the port of `npm start`. Otherwise, a page whose URL has no service addresses would use the services
      // of a running `npm start`.
      '--host-resolver-rules=MAP *:8790 ~NOTFOUND',
      ...args,
    ],
  })

export const phoneOptions: BrowserContextOptions = {
  viewport: { width: 390, height: 844 },
  deviceScaleFactor: 3,
  hasTouch: true,
  isMobile: true,
  locale: 'en-US',
  timezoneId: 'UTC',
}
