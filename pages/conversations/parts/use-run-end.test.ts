// @vitest-environment happy-dom
import { renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { ChatEngineState } from '@/chat/engine/engine-core'
import { useLongRun } from './use-run-end'

afterEach(() => vi.useRealTimers())

test('a long run is told of again and again, until it ends', () => {
  vi.useFakeTimers()
  let isProcessing = true
  // The snapshot reads the variable at each call, so the hook sees the change below without
  // rendering again.
  const engine = { getSnapshot: () => ({ isProcessing }) as ChatEngineState }
  const onMinute = vi.fn()
  renderHook(() => useLongRun(engine, onMinute))
  // This span holds the ticks at 60 and 120 seconds; those at 180, 240 and 300 find the run ended.
  vi.advanceTimersByTime(150_000)
  isProcessing = false
  vi.advanceTimersByTime(150_000)
  expect(onMinute).toHaveBeenCalledTimes(2)
})
