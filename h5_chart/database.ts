/** The browser's databases, each of one table. It imports nothing: the page asks them while its other scripts arrive. */

/** ms, after which a database that doesn't answer has no part in what the page stores. */
const longestConnecting = 30_000

export const answerTo = <Answer>(request: IDBRequest<Answer>): Promise<Answer> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

/** Settles when all of it has arrived. */
export const endOf = (transaction: IDBTransaction): Promise<unknown> =>
  new Promise((resolve, reject) => {
    transaction.oncomplete = resolve
    transaction.onabort = reject
  })

/** What this gives opens the table, and connects when it must. */
export function tableIn(name: string, table: string, options?: IDBObjectStoreParameters) {
  let database: Promise<IDBDatabase> | undefined

  async function connect(): Promise<IDBDatabase> {
    const request = indexedDB.open(name, 1)
    request.onupgradeneeded = () => request.result.createObjectStore(table, options)
    const silence = new Promise<never>((_, reject) => setTimeout(reject, longestConnecting))
    const connection = await Promise.race([answerTo(request), silence])
    // Some web views end it while the page is hidden.
    connection.onclose = () => {
      database = undefined
    }
    return connection
  }

  return async (mode: IDBTransactionMode): Promise<IDBObjectStore> => {
    database ??= connect()
    return (await database).transaction(table, mode, { durability: 'strict' }).objectStore(table)
  }
}
