/**
 * A database in the browser with one store, for what is too large for the page's storage. Nothing may depend on it:
 * whatever fails answers nothing.
 */
const PREFIX = 'orvel-'

type Ask = <Result>(
  mode: IDBTransactionMode,
  request: (store: IDBObjectStore) => IDBRequest<Result>,
) => Promise<Result | undefined>

/** Deletes, in each such database of this browser, what lies under those keys. */
export async function forgetRecords(isMeant: (key: string) => boolean): Promise<void> {
  try {
    for (const { name = '' } of await indexedDB.databases()) {
      if (name.startsWith(PREFIX)) await forgetIn(await opened(indexedDB.open(name)), isMeant)
    }
  } catch {
    // What can't be opened can't be read by anybody else either.
  }
}

const opened = <Result>(request: IDBRequest<Result>): Promise<Result> =>
  new Promise((resolve, reject) => {
    request.addEventListener('success', () => resolve(request.result))
    request.addEventListener('error', () => reject(request.error ?? new Error('No answer')))
  })

async function forgetIn(database: IDBDatabase, isMeant: (key: string) => boolean): Promise<void> {
  try {
    for (const storeName of database.objectStoreNames) {
      const store = database.transaction(storeName, 'readwrite').objectStore(storeName)
      for (const key of await opened(store.getAllKeys()))
        if (typeof key === 'string' && isMeant(key)) store.delete(key)
    }
  } finally {
    database.close()
  }
}

/** Each request runs in a transaction of its own, in the order of the calls. */
export function pageDatabase(
  name: `${typeof PREFIX}${string}`,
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
