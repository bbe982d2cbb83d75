/** The files of the latest uploads, so that what was just sent shows without being fetched again. */
import { ByteBoundedLruCache } from '@/core/stores/byte-bounded-lru'

const objectUrls = new Map<string, string>()

export const chatUploadCache = new ByteBoundedLruCache<string, Blob>({
  maxEntries: 200,
  maxBytes: 256 * 1024 * 1024,
  sizeOf: ({ size }) => size,
  onEvict: (key) => {
    const url = objectUrls.get(key)
    if (url === undefined) return
    URL.revokeObjectURL(url)
    objectUrls.delete(key)
  },
})

/** Answers an address that shows the file. One that is larger than the whole cache gets an address of its own. */
export function cacheUploadedFile(mediaKey: string, file: Blob): string {
  if (!chatUploadCache.has(mediaKey)) chatUploadCache.set(mediaKey, file)
  const held = chatUploadCache.get(mediaKey)
  if (!held) return URL.createObjectURL(file)
  const url = objectUrls.get(mediaKey) ?? URL.createObjectURL(held)
  objectUrls.set(mediaKey, url)
  return url
}

export function cacheUploadedFiles(files: readonly Blob[], mediaKeys: readonly string[]): void {
  for (const [place, file] of files.entries()) {
    const mediaKey = mediaKeys[place]
    if (mediaKey) cacheUploadedFile(mediaKey, file)
  }
}

export const getCachedUploadFile = (mediaKey: string): Blob | null => chatUploadCache.get(mediaKey) ?? null

export const getCachedUploadUrl = (mediaKey: string): string | null =>
  (getCachedUploadFile(mediaKey) && objectUrls.get(mediaKey)) ?? null

export const isLocalObjectUrl = (url: string): boolean => /^(?:blob|data):/.test(url)

export const createFilePreviewUrls = (files: readonly Blob[]): string[] =>
  files.map((file) => URL.createObjectURL(file))

export function revokePreviewUrls(urls: readonly string[]): void {
  for (const url of urls) if (url.startsWith('blob:')) URL.revokeObjectURL(url)
}
