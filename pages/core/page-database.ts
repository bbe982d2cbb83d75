/**
 * A database in the browser with one store, for what is too large for the page's storage. Nothing may depend on it:
 * whatever fails answers nothing.
 */
type Ask = <Result>(
  mode: IDBTransactionMode,
  request: (store: IDBObjectStore) => IDBRequest<Result>,
) => Promise<Result | undefined>

/** Each request runs in a transaction of its own, in the order of the calls. */
export function pageDatabase(
  name: string,
  storeName: string,
  createStore: (database: IDBDatabase) => void,
): Ask {
  let opening: Promise<IDBDatabase | undefined> | undefined

  const open = (): Promise<IDBDatabase | undefined> =>
    new Promise((resolve) => {
      const goWithout = () => resolve(undefined)
      try {
        const request = indexedDB.open(name, 1)
        request.addEventListener('upgradeneeded', () => {
          if (!request.result.objectStoreNames.contains(storeName)) createStore(request.result)
        })
        request.addEventListener('success', () => {
          const database = request.result
          const forget = () => {
            database.close()
            opening = undefined
          }
          // Another window wants to change the database, or the browser has taken it away.
          database.addEventListener('versionchange', forget)
          database.addEventListener('close', forget)
          resolve(database)
        })
        request.addEventListener('error', goWithout)
        request.addEventListener('blocked', goWithout)
      } catch {
        goWithout()
      }
    })

  return async (mode, request) => {
    opening ??= open()
    const database = await opening
    if (!database) return undefined
    return new Promise((resolve) => {
      const answerNothing = () => resolve(undefined)
      try {
        const transaction = database.transaction(storeName, mode)
        transaction.addEventListener('abort', answerNothing)
        const running = request(transaction.objectStore(storeName))
        running.addEventListener('success', () => resolve(running.result))
        running.addEventListener('error', answerNothing)
      } catch {
        answerNothing()
      }
    })
  }
}
