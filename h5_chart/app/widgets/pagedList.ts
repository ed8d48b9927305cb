/** A list that a service gives page by page; `PagedList.vue` shows it. One request at a time: only the newest one's answer counts. */
import { onScopeDispose, shallowReactive, watch } from 'vue'
import { language } from '../locales/translator'
import { ApiError } from '../net/client'

interface Page<Item> {
  readonly pageDatas: readonly Item[]
  readonly totalCount: number
}

/** The service says with them that there are no more pages. */
const endCodes = ['BA00D01', 'BA00D05']

export interface PagedItems<Item> {
  items: readonly Item[]
  isLoading: boolean
  isFinished: boolean
  hasFailed: boolean
}

/** `ask` gets a page, counted from 1. */
export function usePagedList<Item>(ask: (pageIndex: number, signal: AbortSignal) => Promise<Page<Item>>) {
  const list: PagedItems<Item> = shallowReactive({ items: [], isLoading: false, isFinished: false, hasFailed: false })
  let next = 1
  let current: AbortController | undefined

  /** After a failure it asks for the same page again. */
  async function loadNext(): Promise<void> {
    current?.abort()
    const request = new AbortController()
    current = request
    Object.assign(list, { isLoading: true, hasFailed: false })
    try {
      const { pageDatas, totalCount } = await ask(next, request.signal)
      if (current !== request) return
      next += 1
      list.items = [...list.items, ...pageDatas]
      list.isFinished = pageDatas.length === 0 || list.items.length >= totalCount
    } catch (error) {
      if (current !== request) return
      list.isFinished = error instanceof ApiError && endCodes.includes(error.subCode)
      list.hasFailed = !list.isFinished
    }
    list.isLoading = false
  }

  function restart(): Promise<void> {
    next = 1
    Object.assign(list, { items: [], isFinished: false })
    return loadNext()
  }

  // What services write is in the user's language.
  watch(language, () => current && restart())
  onScopeDispose(() => current?.abort())
  return { list, loadNext, restart }
}
