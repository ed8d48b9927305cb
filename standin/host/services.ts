/** Connects the host page to the stand-in server: to its control functions, its mock users and its clock. */
import type { Account, User } from '../users'
import { changeSetting, settings } from './choices'

/**
 * Sends a POST if there is a body, otherwise a GET. Success depends on `code` in the envelope, and
 * any other code than "0" rejects with the server's message.
 */
export async function callControl<T>(action: string, body?: object): Promise<T> {
  const headers = { 'Content-Type': 'application/json' }
  const request = body ? { method: 'POST', headers, body: JSON.stringify(body) } : {}
  const { code, data, message } = await (await fetch(`/control/${action}`, request)).json()
  if (code !== '0') throw new Error(message)
  return data
}

/**
 * Modules that import this one wait until the users are here, so `currentUser` needs no promise.
 */
export const users: readonly User[] = await callControl('people')
export const currentUser = () => users.find(({ uid }) => uid === settings.user)
export const currentAccount = (): Account | undefined =>
  currentUser()?.accounts.find(({ id }) => String(id) === settings.account)

export const clock = { now: Date.now(), speed: 1, fetchedAt: Date.now() }

export async function fetchClock() {
  const { now, speed } = await callControl<typeof clock>('state')
  Object.assign(clock, { now, speed, fetchedAt: Date.now() })
  changeSetting('speed', String(speed))
}

/**
 * Continues the fetched clock without new requests: at speed 60, two seconds after the fetch count
 * as 120.
 */
export const marketTime = () => Math.floor(clock.now + (Date.now() - clock.fetchedAt) * clock.speed)
export const isRealTime = () => clock.speed === 1 && Math.abs(marketTime() - Date.now()) < 2000
