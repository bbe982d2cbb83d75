import { useMemo } from 'react'
import { useLocation } from 'react-router'
import { isRecord } from '@/core/json-record'
import type { InitialMessage } from '@/chat/engine/engine-contract'

const isText = (value: unknown): value is string => typeof value === 'string'

/** What another page has handed over to be sent here. It travels with the history's entry, so a reload keeps it. */
function readInitialMessage(state: unknown): InitialMessage | null {
  const message = isRecord(state) ? state.initialMessage : null
  if (!isRecord(message) || !isText(message.content)) return null
  const { content, media, requestId, modelType } = message
  const keys = Array.isArray(media) ? media.filter(isText) : []
  return {
    content,
    modelType: isText(modelType) ? modelType : 'default',
    ...(keys.length > 0 && { media: keys }),
    ...(isText(requestId) && { requestId }),
  }
}

/** The same record for as long as the history's entry is the same. */
export function useInitialMessage(): InitialMessage | null {
  const { state } = useLocation()
  return useMemo(() => readInitialMessage(state), [state])
}
