/*
 * Checks the upload cache at its two limits, the number of files and their bytes, and watches
 * which object URLs are revoked. The cache and the recorded calls are emptied after each test, as
 * the module shares one cache.
 */
import { afterEach, expect, it, vi } from 'vitest'
import {
  cacheUploadedFile,
  cacheUploadedFiles,
  chatUploadCache,
  getCachedUploadFile,
  getCachedUploadUrl,
} from './upload-cache'

const revoke = vi.spyOn(URL, 'revokeObjectURL')

afterEach(() => {
  chatUploadCache.clear()
  revoke.mockClear()
})

it('keeps the latest files, and lets go of the addresses of the others', () => {
  // One more than the 200 entries allowed, so adding the last file pushes out key 0.
  const files = Array.from({ length: 201 }, (_, n) => new Blob([`${n}`]))
  const keys = files.map((_, n) => `upload/${n}`)
  const first = cacheUploadedFile(keys[0]!, files[0]!)
  expect(cacheUploadedFile(keys[0]!, files[0]!)).toBe(first)
  cacheUploadedFiles(files, keys)
  expect(revoke.mock.calls).toEqual([[first]])
  expect(getCachedUploadUrl(keys[0]!)).toBeNull()
  expect(getCachedUploadFile(keys[200]!)).toBe(files[200])
})

it('gives a file that is too large to keep an address all the same', () => {
  // Claims 300 MiB, above the limit of 256, without allocating them.
  const huge = Object.defineProperty(new Blob(['']), 'size', { value: 300 * 1024 * 1024 })
  expect(cacheUploadedFile('huge', huge)).toMatch(/^blob:/)
  expect(getCachedUploadUrl('huge')).toBeNull()
})
