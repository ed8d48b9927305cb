/** The host page's line to the stand-in: its control address, its users and its clock. */
import type { Account, User } from '../users'
import { choose, chosen } from './choices'

export async function control<T>(action: string, body?: object): Promise<T> {
  const headers = { 'Content-Type': 'application/json' }
  const request = body ? { method: 'POST', headers, body: JSON.stringify(body) } : {}
  const { code, data, message } = await (await fetch(`/control/${action}`, request)).json()
  if (code !== '0') throw new Error(message)
  return data
}

export const people: readonly User[] = await control('people')
export const user = () => people.find(({ uid }) => uid === chosen.user)
export const account = (): Account | undefined => user()?.accounts.find(({ id }) => String(id) === chosen.account)

export const clock = { now: Date.now(), speed: 1, readAt: Date.now() }

export async function readClock() {
  const { now, speed } = await control<typeof clock>('state')
  Object.assign(clock, { now, speed, readAt: Date.now() })
  choose('speed', String(speed))
}

export const marketTime = () => Math.floor(clock.now + (Date.now() - clock.readAt) * clock.speed)
export const isRealTime = () => clock.speed === 1 && Math.abs(marketTime() - Date.now()) < 2000
