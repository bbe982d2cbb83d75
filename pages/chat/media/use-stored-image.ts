import { useEffect, useState } from 'react'
import { chatFilesApi } from '@/core/endpoints/chat-files'
import { messageOf } from '@/core/message-of'
import { cacheUploadedFile, getCachedUploadUrl, isLocalObjectUrl } from './upload-cache'

/** The picture of a storage key: what was just uploaded shows without a request. */
export function useStoredImage(key: string, isWanted = true): { url: string | null; error: string | null } {
  const known = isLocalObjectUrl(key) ? key : getCachedUploadUrl(key)
  const [loaded, setLoaded] = useState<{ key: string; url: string | null; error: string | null }>()
  const current = loaded?.key === key ? loaded : undefined
  const isMissing = isWanted && !known && !current
  useEffect(() => {
    if (!isMissing) return undefined
    let isCurrent = true
    const settle = (url: string | null, error: string | null) => {
      if (isCurrent) setLoaded({ key, url, error })
    }
    chatFilesApi.fetchChatFile(key).then(
      (file) => settle(cacheUploadedFile(key, file), null),
      (error: unknown) => settle(null, messageOf(error, 'Failed to load')),
    )
    return () => {
      isCurrent = false
    }
  }, [isMissing, key])
  const hasFailed = Boolean(current?.error)
  useEffect(() => {
    if (!hasFailed) return undefined
    const tryAgain = () => setLoaded(undefined)
    window.addEventListener('online', tryAgain)
    return () => window.removeEventListener('online', tryAgain)
  }, [hasFailed])
  return { url: known ?? current?.url ?? null, error: known ? null : (current?.error ?? null) }
}
