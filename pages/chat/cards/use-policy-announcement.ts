import { useEffect, useRef } from 'react'
import { cutText } from '@/core/cut-text'
import { announce } from '@/ui/announce'
import { isPolicyAwaitingApproval } from '../engine/message/policy'
import type { ToolCallPolicy } from '../engine/message/chat-message'

/** A list that is scrolled draws its cards again and again. */
const announced = new Set<string>()

const LONGEST_ANNOUNCEMENT = 300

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
      announce(cutText(request, LONGEST_ANNOUNCEMENT))
    } else if (hasChanged && outcome) announce(cutText(outcome, LONGEST_ANNOUNCEMENT))
  }, [id, status, isWaiting, request, outcome])
}
