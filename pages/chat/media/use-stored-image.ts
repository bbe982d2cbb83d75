/*
 * Turns a storage key into an address that a picture can show. Local and cached ones answer at
 * once; others are fetched and put into the upload cache.
 */
import { useState } from 'react'
import { chatFilesApi } from '@/core/endpoints/chat-files'
import { useAsyncValue } from '@/core/use-async-value'
import { useWindowEvent } from '@/core/use-window-event'
import { cacheUploadedFile, getCachedUploadUrl, isLocalObjectUrl } from './upload-cache'

const load = async (wanted: { key: string } | null): Promise<string | null> =>
  wanted && cacheUploadedFile(wanted.key, await chatFilesApi.fetchChatFile(wanted.key))

/** The picture of a storage key: what was just uploaded shows without a request. */
export function useStoredImage(key: string, isWanted = true): { url: string | null; error: string | null } {
  const known = isLocalObjectUrl(key) ? key : getCachedUploadUrl(key)
  /** Another one for each try. */
  const [wanted, want] = useState({ key })
  // Setting state while rendering makes React render again at once, so the former key is not
  // loaded any further.
  if (wanted.key !== key) want({ key })
  const missing = isWanted && !known ? wanted : null
  const { value: url = null, error = null } = useAsyncValue(missing, load, 'Failed to load')
  // A new object counts as another value even with the same key, which starts the load again.
  useWindowEvent('online', () => want({ key }), error !== null)
  return { url: known ?? url, error }
}
