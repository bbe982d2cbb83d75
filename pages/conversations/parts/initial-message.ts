import { useMemo } from 'react'
import { useLocation } from 'react-router'
import { isRecord } from '@/core/json-record'
import { invokesAgent } from '@/chat/composer/invokes-agent'
import type { InitialMessage } from '@/chat/engine/engine-contract'

const isText = (value: unknown): value is string => typeof value === 'string'

/** What another page has handed over to be sent here. It travels with the history's entry, so a reload keeps it. */
function readInitialMessage(state: unknown, isAmongPeople: boolean): InitialMessage | null {
  const message = isRecord(state) ? state.initialMessage : null
  if (!isRecord(message) || !isText(message.content)) return null
  const { content, media, requestId, modelType } = message
  const keys = Array.isArray(media) ? media.filter(isText) : []
  return {
    content,
    modelType: isText(modelType) ? modelType : 'default',
    ...(keys.length > 0 && { media: keys }),
    ...(isText(requestId) && { requestId }),
    ...(isAmongPeople && { invokesAgent: invokesAgent(content) }),
  }
}

/** The same record for as long as the history's entry is the same. */
export function useInitialMessage(isAmongPeople = false): InitialMessage | null {
  const { state } = useLocation()
  return useMemo(() => readInitialMessage(state, isAmongPeople), [state, isAmongPeople])
}
