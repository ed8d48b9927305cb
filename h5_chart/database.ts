/**
 * Opens the browser's databases (IndexedDB), each with one table. Imports nothing, because the page uses it before its
 * other scripts have loaded.
 */

/** Time in which a database must open, ms. Otherwise the page works without it. */
const connectTimeout = 30_000

/** Returns the result of a request to a database. */
export const resultOf = <Result>(request: IDBRequest<Result>): Promise<Result> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

/** Resolves when all changes of a transaction are stored. */
export const completionOf = (transaction: IDBTransaction): Promise<unknown> =>
  new Promise((resolve, reject) => {
    transaction.oncomplete = resolve
    transaction.onabort = reject
  })

/** Returns a function that opens the table for reading or writing. It connects to the database if necessary. */
export function createTableOpener(name: string, table: string, options?: IDBObjectStoreParameters) {
  let database: Promise<IDBDatabase> | undefined

  async function connect(): Promise<IDBDatabase> {
    const request = indexedDB.open(name, 1)
    request.onupgradeneeded = () => request.result.createObjectStore(table, options)
    const timeout = new Promise<never>((_, reject) => setTimeout(reject, connectTimeout))
    const connection = await Promise.race([resultOf(request), timeout])
    // Some web views close the connection while the page is hidden.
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
