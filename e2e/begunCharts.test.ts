/** Charts that a device begins before it knows that their user has one for the same symbol. */
import { expect, test } from 'vitest'
import { guest } from '../standin/testing'
import { takeTool } from './chartPage'
import { allHave, Device, served } from './device'
import { setStage, standin } from './stage'

// Each beginning produces a device with a chart of its own while the server already has the
// phone's chart for the same symbol. The common test then restarts this device and expects one
// chart with both lines, on the server and on both devices. The beginnings decide when the phone
// draws, by calling the function that they are given.
setStage()

const line = 6
const list = 'getUserSyncInfo'

/** Each draws a line on a new chart. */
const beginnings = {
  // The tool is taken before the sleep, but the tap comes only after the phone's chart has been
  // stored.
  async 'on a tablet that sleeps while the phone begins its own'(drawOnPhone: () => Promise<void>): Promise<Device> {
    const tablet = await Device.start()
    await takeTool(tablet.chart.page, line)
    await tablet.sleep()
    await drawOnPhone()
    await tablet.tap(300)
    return tablet
  },
  async 'on a new phone, before the server’s list has come'(drawOnPhone: () => Promise<void>): Promise<Device> {
    await drawOnPhone()
    // Set after the phone has drawn and before the device starts, so the new device has to draw
    // without the list.
    standin.control.delay({ path: list })
    const device = await Device.start()
    await device.draw(300)
    return device
  },
  async 'by a guest, who signs in while the list fails'(drawOnPhone: () => Promise<void>): Promise<Device> {
    await drawOnPhone()
    const device = await Device.start({ visitor: guest })
    await device.draw(300)
    standin.control.fail({ path: list, status: 503 })
    // The wait begins before the sign-in, because a response that came earlier would be missed.
    const hasFailed = device.chart.page.waitForResponse(new RegExp(list))
    await device.signIn()
    await hasFailed
    return device
  },
}

test.each(Object.entries(beginnings))('a chart that is begun %s is one with that after a restart', async (_, begin) => {
  let phone: Device | undefined
  const device = await begin(async () => {
    phone = await Device.start()
    await phone.draw(400)
    // The phone's chart must be on the server before the other device goes on.
    await expect.poll(async () => (await served()).length).toBe(1)
  })
  // The context outlives its page and keeps the stored data, so the device started from it below
  // still has its unsent chart.
  const context = device.chart.page.context()
  await device.chart.close()
  await context.setOffline(false)
  standin.control.calm()
  const devices = [phone!, await Device.start({ context })]
  await allHave(2, devices)
  const counts = () => Promise.all([served(), ...devices.map(({ chart }) => chart.savedCharts())])
  await expect.poll(async () => (await counts()).map(({ length }) => length)).toEqual([1, 1, 1])
})
