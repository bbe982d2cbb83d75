/** Pictures of the user's own, which stay in this browser. Their ids name the account. */
import { accountKey, authState } from '@/core/accounts/auth-state'
import { pageDatabase } from '@/core/page-database'

export interface CustomBackgroundImage {
  id: string
  name: string
  addedAt: number
  blob: Blob
}

const ask = pageDatabase('orvel-jam-backgrounds', 'custom-images', (database) => {
  database.createObjectStore('custom-images', { keyPath: 'id' })
})

/** Pages of an insecure origin know no random ids. */
const newImageId = (): string =>
  globalThis.crypto?.randomUUID?.() ?? `custom-${Date.now()}-${Math.random().toString(36).slice(2)}`

const ownId = (id: string): string => `${id} ${accountKey()}`

export async function addCustomBackgroundImage(file: File): Promise<CustomBackgroundImage> {
  const image = { id: ownId(newImageId()), name: file.name, addedAt: Date.now(), blob: file }
  await ask('readwrite', (store) => store.put(image))
  return image
}

export async function listCustomBackgroundImages(): Promise<CustomBackgroundImage[]> {
  const images: CustomBackgroundImage[] = (await ask('readonly', (store) => store.getAll())) ?? []
  const own = await Promise.all(images.map(takeOver))
  return own.filter(({ id }) => id.endsWith(ownId(''))).sort((a, b) => a.addedAt - b.addedAt)
}

/** Pictures that were added before ids named anybody go to the first account that looks for its own. */
async function takeOver(image: CustomBackgroundImage): Promise<CustomBackgroundImage> {
  if (image.id.includes(' ') || !authState.getState().activeAccountSessionId) return image
  const own = { ...image, id: ownId(image.id) }
  await ask('readwrite', (store) => store.put(own))
  await ask('readwrite', (store) => store.delete(image.id))
  return own
}

export const getCustomBackgroundImage = async (id: string): Promise<CustomBackgroundImage | undefined> =>
  (await ask('readonly', (store) => store.get(id))) ?? ask('readonly', (store) => store.get(ownId(id)))
