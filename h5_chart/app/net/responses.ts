/** Checks responses of services. Any call may return null or an empty record if the service has no data. */
import { t } from '../locales/translator'
import { ApiError, noResponseError } from './client'

/** Returns an empty list if the response isn't a list. */
export const listOrEmpty = <Item>(list: Item[] | null | undefined): Item[] => (Array.isArray(list) ? list : [])

/**
 * Adds an empty list to a response without items. Use this function for a long list that the service sends in pages.
 */
export const pageOrEmpty = <Page extends { readonly pageDatas: unknown[] }>(page: Page): Page => ({
  ...page,
  pageDatas: listOrEmpty(page?.pageDatas),
})

/** Returns the id of a stored record, or undefined if the service doesn't return it. */
export const idOrUndefined = <Id extends string | number>(response: Id | null): Id | undefined =>
  typeof response === 'object' ? undefined : response

/**
 * Returns a list, or null if it is missing. Use this function if it would cost money to mistake a missing list for an
 * empty one: null means either that there are no items, or that the service can't load them at the moment. Throws if
 * the response is a record, because that says neither.
 */
export function requireListOrNull<Item>(response: Item[] | null | undefined): Item[] | null {
  const list = response ?? null
  if (list !== null && !Array.isArray(list)) throw noResponseError()
  return list
}
/** Like `requireListOrNull`, for a long list that the service sends in pages. */
export const itemsOrNull = <Item>(page: { readonly pageDatas?: Item[] | null } | null | undefined): Item[] | null =>
  requireListOrNull(page?.pageDatas)

const isEmptyValue = (value: unknown) =>
  value === null || value === undefined || value === '' || (typeof value === 'number' && Number.isNaN(value))

/** Returns the fields that have a value. An empty field in an update must not remove the known value. */
export const withoutEmptyFields = <Fields extends object>(record: Fields): Partial<Fields> =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => !isEmptyValue(value))) as Partial<Fields>

/** Returns undefined for null, and for a record whose fields are all empty. */
export function undefinedIfEmpty<Response>(response: Response): NonNullable<Response> | undefined {
  if (response === null || response === undefined) return undefined
  return typeof response === 'object' && Object.values(response).every(isEmptyValue) ? undefined : response
}

/**
 * Returns the response, or throws an error for the user if it is empty. Use this function for data that the
 * caller can't continue without.
 */
export function requireData<Response>(response: Response): NonNullable<Response> {
  const data = undefinedIfEmpty(response)
  if (data === undefined) throw new ApiError('Error', '', t('chart.loadFailed'))
  return data
}
