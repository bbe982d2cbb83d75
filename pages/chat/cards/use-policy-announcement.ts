import { useEffect, useRef } from 'react'
import { announce } from '@/ui/announce'
import { isPolicyAwaitingApproval } from '../activity/policy'
import type { ToolCallPolicy } from '../engine/chat-message'

/** A list that is scrolled draws its cards again and again. */
const announced = new Set<string>()

/** Tells screen readers once that a call waits, and what came of it while they were there. */
export function usePolicyAnnouncement(policy: ToolCallPolicy, request: string, outcome?: string): void {
  const { tool_call_id: id, status } = policy
  const isWaiting = isPolicyAwaitingApproval(policy)
  const seen = useRef(status)
  useEffect(() => {
    const hasChanged = seen.current !== status
    seen.current = status
    if (isWaiting && !announced.has(id)) {
      announced.add(id)
      announce(request)
    } else if (hasChanged && outcome) announce(outcome)
  }, [id, status, isWaiting, request, outcome])
}
