import { useEffect, useRef } from 'react'
import { threadsApi } from '@/core/endpoints/threads'
import { isPlaceholderThreadTitle } from '@/core/threads'
import { wait } from '@/core/wait'
import { showTitle } from '@/workspace/lists/cached-lists'

const TRIES = 20
const PAUSE_MS = 1500

/** Follows the name that the backend gives a thread after its first message. */
export function useThreadTitle(threadId: string) {
  /** Rises whenever something newer is known than what is being waited for. */
  const generation = useRef(0)
  useEffect(
    () => () => {
      generation.current += 1
    },
    [],
  )

  const applyTitle = (title: string, id = threadId) => {
    if (id === threadId) generation.current += 1
    showTitle(id, title)
  }
  /** Events tell the name too, but may be missed. */
  const awaitTitle = async () => {
    generation.current += 1
    const begun = generation.current
    for (let tries = 0; tries < TRIES; tries++) {
      await wait(PAUSE_MS)
      if (generation.current !== begun) return
      try {
        const { title } = await threadsApi.get(threadId)
        if (generation.current !== begun) return
        if (!isPlaceholderThreadTitle(title)) {
          showTitle(threadId, title)
          return
        }
      } catch {
        // The next try may do.
      }
    }
  }
  return { applyTitle, awaitTitle }
}
