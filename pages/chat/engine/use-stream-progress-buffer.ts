import { useEffect, useState } from 'react'
import { useLatest } from '@/core/use-latest'
import { createProgressBuffer, type ProgressBufferOptions } from './progress-buffer'

/** For screens that follow an agent without an engine. What waits when the screen goes is still applied. */
export function useStreamProgressBuffer(options: ProgressBufferOptions) {
  const latest = useLatest(options)
  const [buffer] = useState(() => createProgressBuffer(latest))
  useEffect(() => buffer.flushBuffer, [buffer])
  return buffer
}
