/**
 * Reads the parameters of a request. A missing, surplus or unfit one is refused by name, so that a mistake of the page
 * shows at its first request.
 */
import { Refusal } from './refusal'

/** Gives the value in its proper type, or nothing when it doesn't fit. A query carries everything as text. */
export type Reader<T> = (value: unknown) => T | undefined
type Readers = Readonly<Record<string, Reader<unknown>>>
type Values<R extends Readers> = { [K in keyof R]: Exclude<ReturnType<R[K]>, undefined> }

export const text: Reader<string> = (value) => (typeof value === 'string' ? value : undefined)

export const number: Reader<number> = (value) => {
  const read = typeof value === 'string' && value.trim() !== '' ? Number(value) : value
  return typeof read === 'number' && Number.isFinite(read) ? read : undefined
}

export const flag: Reader<boolean> = (value) => [false, true][number(value) ?? -1]

export const anything: Reader<unknown> = (value) => value

export const oneOf =
  <const T>(...values: readonly T[]): Reader<T> =>
  (value) =>
    values.find((known) => String(known) === String(value))

export const listOf =
  <T>(read: Reader<T>): Reader<T[]> =>
  (value) => {
    const list = Array.isArray(value) ? value.map(read) : [undefined]
    return list.some((entry) => entry === undefined) ? undefined : (list as T[])
  }

export const record: Reader<Record<string, unknown>> = (value) =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Record<string, unknown>) : undefined

export function read<R extends Readers, O extends Readers = Record<never, never>>(
  source: unknown,
  needed: R,
  optional?: O,
): Values<R> & Partial<Values<O>> {
  const given = record(source)
  if (!given) throw new Refusal('The request carries no parameters.')
  const readers: Readers = { ...needed, ...optional }
  const surplus = Object.keys(given).find((name) => !Object.hasOwn(readers, name))
  if (surplus) throw new Refusal(`"${surplus}" is no parameter of this call.`)
  const values: Record<string, unknown> = {}
  for (const [name, reader] of Object.entries(readers)) {
    if (given[name] === undefined && optional && Object.hasOwn(optional, name)) continue
    values[name] = reader(given[name])
    if (values[name] === undefined) throw new Refusal(`"${name}" is missing or doesn't fit.`)
  }
  return values as Values<R> & Partial<Values<O>>
}
