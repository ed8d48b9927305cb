/** A service that has nothing to tell may answer with null, or with an empty record, whatever its call usually gives. */
import { t } from '../locales/translator'
import { ApiError, noAnswer } from './client'

/** There are none. */
export const listIn = <Item>(answer: Item[] | null | undefined): Item[] => (Array.isArray(answer) ? answer : [])

export const pageIn = <Page extends { readonly pageDatas: unknown[] }>(page: Page): Page => ({
  ...page,
  pageDatas: listIn(page?.pageDatas),
})

/** Services that store something needn't tell under which id. */
export const idIn = <Id extends string | number>(answer: Id | null): Id | undefined =>
  typeof answer === 'object' ? undefined : answer

/**
 * For a list that costs money when it is wrongly taken for empty. Null may mean that there are none, or that the service can't
 * tell just now. A record in the list's place tells nothing.
 */
export function listOrNull<Item>(answer: Item[] | null | undefined): Item[] | null {
  const list = answer ?? null
  if (list !== null && !Array.isArray(list)) throw noAnswer()
  return list
}
/** A page always comes in a record: one without rows is like null. */
export const rowsOrNull = <Item>(page: { readonly pageDatas?: Item[] | null } | null | undefined): Item[] | null =>
  listOrNull(page?.pageDatas)

const isNothing = (value: unknown) =>
  value === null || value === undefined || value === '' || (typeof value === 'number' && Number.isNaN(value))

/** The fields that have a value. One without says nothing, and takes nothing away that is known. */
export const toldIn = <Fields extends object>(record: Fields): Partial<Fields> =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => !isNothing(value))) as Partial<Fields>

export function anythingIn<Answer>(answer: Answer): NonNullable<Answer> | undefined {
  if (answer === null || answer === undefined) return undefined
  return typeof answer === 'object' && Object.values(answer).every(isNothing) ? undefined : answer
}

/** For what nothing can go on without: it is missing, and the trader has to hear of it. */
export function needed<Answer>(answer: Answer): NonNullable<Answer> {
  const told = anythingIn(answer)
  if (told === undefined) throw new ApiError('Error', '', t('chart.loadFailed'))
  return told
}
