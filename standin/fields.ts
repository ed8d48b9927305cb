/**
 * Reads and checks the parameters of a request. If a parameter is missing, unknown or invalid, the request is refused
 * with its name, so that a mistake in the page is noticed at once.
 */
import { Refusal } from './refusal'

/** Converts a parameter to its type, or returns undefined if it is invalid. Numbers in a query arrive as text. */
export type Reader<T> = (value: unknown) => T | undefined
type Readers = Readonly<Record<string, Reader<unknown>>>
type Values<R extends Readers> = { [K in keyof R]: Exclude<ReturnType<R[K]>, undefined> }

export const text: Reader<string> = (value) => (typeof value === 'string' ? value : undefined)

export const number: Reader<number> = (value) => {
  const parsed = typeof value === 'string' && value.trim() !== '' ? Number(value) : value
  return typeof parsed === 'number' && Number.isFinite(parsed) ? parsed : undefined
}

/** Reads 0 and 1 as false and true. */
export const flag: Reader<boolean> = (value) => [false, true][number(value) ?? -1]

export const anything: Reader<unknown> = (value) => value

export const oneOf =
  <const T>(...values: readonly T[]): Reader<T> =>
  (value) =>
    values.find((allowed) => String(allowed) === String(value))

export const listOf =
  <T>(reader: Reader<T>): Reader<T[]> =>
  (value) => {
    const list = Array.isArray(value) ? value.map(reader) : [undefined]
    return list.some((item) => item === undefined) ? undefined : (list as T[])
  }

export const record: Reader<Record<string, unknown>> = (value) =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Record<string, unknown>) : undefined

export function readFields<R extends Readers, O extends Readers = Record<never, never>>(
  source: unknown,
  required: R,
  optional?: O,
): Values<R> & Partial<Values<O>> {
  const parameters = record(source)
  if (!parameters) throw new Refusal('The request has no parameters.')
  const readers: Readers = { ...required, ...optional }
  const unknownName = Object.keys(parameters).find((name) => !Object.hasOwn(readers, name))
  if (unknownName) throw new Refusal(`"${unknownName}" is not a parameter of this call.`)
  const values: Record<string, unknown> = {}
  for (const [name, reader] of Object.entries(readers)) {
    if (parameters[name] === undefined && optional && Object.hasOwn(optional, name)) continue
    values[name] = reader(parameters[name])
    if (values[name] === undefined) throw new Refusal(`"${name}" is missing or invalid.`)
  }
  return values as Values<R> & Partial<Values<O>>
}
