/**
 * Loads a list that a service returns page by page; `PagedList.vue` shows it. Only the response to
 * the newest request counts.
 */
import { onScopeDispose, shallowReactive, watch } from 'vue'
import { language } from '../locales/translator'
import { ApiError } from '../net/client'

interface Page<Item> {
  readonly pageDatas: readonly Item[]
  readonly totalCount: number
}

/** Error codes that mean: the list has no more pages. */
const noMorePagesCodes = ['BA00D01', 'BA00D05']

export interface PagedItems<Item> {
  items: readonly Item[]
  isLoading: boolean
  isFinished: boolean
  hasFailed: boolean
}

/** Creates a list that is loaded page by page. `requestPage` requests one page. The first page has the index 1. */
export function usePagedList<Item>(requestPage: (pageIndex: number, signal: AbortSignal) => Promise<Page<Item>>) {
  const list: PagedItems<Item> = shallowReactive({ items: [], isLoading: false, isFinished: false, hasFailed: false })
  let nextPageIndex = 1
  let currentController: AbortController | undefined

  /** Loads the next page, or again the one whose request has failed. */
  async function loadNextPage(): Promise<void> {
    currentController?.abort()
    const controller = new AbortController()
    currentController = controller
    Object.assign(list, { isLoading: true, hasFailed: false })
    try {
      const { pageDatas, totalCount } = await requestPage(nextPageIndex, controller.signal)
      if (currentController !== controller) return
      nextPageIndex += 1
      list.items = [...list.items, ...pageDatas]
      list.isFinished = pageDatas.length === 0 || list.items.length >= totalCount
    } catch (error) {
      if (currentController !== controller) return
      list.isFinished = error instanceof ApiError && noMorePagesCodes.includes(error.subCode)
      list.hasFailed = !list.isFinished
    }
    list.isLoading = false
  }

  function restart(): Promise<void> {
    nextPageIndex = 1
    Object.assign(list, { items: [], isFinished: false })
    return loadNextPage()
  }

  // The services send texts in the user's language.
  watch(language, () => {
    const hasStarted = currentController !== undefined
    if (hasStarted) restart()
  })
  onScopeDispose(() => currentController?.abort())
  return { list, loadNextPage, restart }
}
