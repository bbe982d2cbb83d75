import { useEffect, useState } from 'react'
import { readStored, writeStored } from '@/core/page-storage'

export type ChatModelType = 'default' | 'instant' | 'thinking'

const STORAGE_KEY = 'orvel:chat-model-type'

const isModelType = (value: string | null): value is ChatModelType =>
  value === 'default' || value === 'instant' || value === 'thinking'

/** The model chosen last, for each new screen to begin with. Screens that are open keep their own. */
export function usePersistedModelType(): [ChatModelType, (modelType: ChatModelType) => void] {
  const [modelType, setModelType] = useState<ChatModelType>(() => {
    const stored = readStored('localStorage', STORAGE_KEY)
    return isModelType(stored) ? stored : 'default'
  })
  useEffect(() => writeStored('localStorage', STORAGE_KEY, modelType), [modelType])
  return [modelType, setModelType]
}
