/** Pictures of the user's own, which stay in this browser. */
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

export async function addCustomBackgroundImage(file: File): Promise<CustomBackgroundImage> {
  const image = { id: newImageId(), name: file.name, addedAt: Date.now(), blob: file }
  await ask('readwrite', (store) => store.put(image))
  return image
}

export async function listCustomBackgroundImages(): Promise<CustomBackgroundImage[]> {
  const images: CustomBackgroundImage[] | undefined = await ask('readonly', (store) => store.getAll())
  return (images ?? []).sort((a, b) => a.addedAt - b.addedAt)
}

export const getCustomBackgroundImage = (id: string): Promise<CustomBackgroundImage | undefined> =>
  ask('readonly', (store) => store.get(id))
