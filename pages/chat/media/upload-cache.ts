/** The files of the latest uploads, so that what was just sent shows without being fetched again. */
import { ByteBoundedLruCache } from '@/core/stores/byte-bounded-lru'
import { pictureAddress } from '@/ui/foreign-picture'

const objectUrls = new Map<string, string>()

/** What the addresses of `createFilePreviewUrls` show. */
const previewed = new Map<string, Blob>()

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

/**
 * Answers an address that shows the file: the one that shows it already, if there is one. A file that is larger than the
 * whole cache gets an address of its own.
 */
export function cacheUploadedFile(mediaKey: string, file: Blob, preview?: string): string {
  if (!chatUploadCache.has(mediaKey)) chatUploadCache.set(mediaKey, file)
  const held = chatUploadCache.get(mediaKey)
  if (!held) return pictureAddress(file)
  const url = objectUrls.get(mediaKey) ?? preview ?? pictureAddress(held)
  objectUrls.set(mediaKey, url)
  return url
}

/** A picture that shows by its preview goes on showing by it: another address would be another picture to load. */
export function cacheUploadedFiles(
  files: readonly Blob[],
  mediaKeys: readonly string[],
  previews: readonly string[] = [],
): void {
  for (const [place, file] of files.entries()) {
    const mediaKey = mediaKeys[place]
    if (mediaKey) cacheUploadedFile(mediaKey, file, previews[place])
  }
}

export const getCachedUploadFile = (mediaKey: string): Blob | null => chatUploadCache.get(mediaKey) ?? null

export const getCachedUploadUrl = (mediaKey: string): string | null =>
  (getCachedUploadFile(mediaKey) && objectUrls.get(mediaKey)) ?? null

export const isLocalObjectUrl = (url: string): boolean => /^(?:blob|data):/.test(url)

export const createFilePreviewUrls = (files: readonly Blob[]): string[] =>
  files.map((file) => {
    const url = pictureAddress(file)
    previewed.set(url, file)
    return url
  })

export const getPreviewedFile = (url: string): Blob | null => previewed.get(url) ?? null

/** But for those that show a cached file by now. */
export function revokePreviewUrls(urls: readonly string[]): void {
  const kept = new Set(objectUrls.values())
  for (const url of urls) {
    previewed.delete(url)
    if (!kept.has(url)) URL.revokeObjectURL(url)
  }
}
