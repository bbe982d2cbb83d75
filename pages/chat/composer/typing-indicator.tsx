/*
 * Keeps track of who else is writing in a chat session, tells the others that the user is, and
 * draws the line that says so. Frames from the socket pass through typingAfterFrame into a map of
 * user ids and expiry times, and a timer takes out those whose time is up. The hook hands out the
 * ids in the order of the map, and the component turns them into names, an avatar and a sentence.
 * The other way, notifyTyping sends at most one notice per interval.
 */
import { useEffect, useRef, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { userKeyOf } from '@/core/accounts/user-key'
import { useInterval } from '@/core/clock'
import { useWebSocket } from '@/core/realtime/web-socket-provider'
import type { OrgUser } from '@/core/records'
import { MemberAvatar } from '@/ui/avatar'
import { findOrgUser, orgUserDisplayName } from '@/ui/members'
import { NOBODY_TYPING, stillTyping, typingAfterFrame, typingSentence } from './typing'
import './typing-indicator.css'

/**
 * Has to stay below the 5000 ms for which a notice counts at the receiver. Somebody who types on
 * is renewed after 3000 ms, with 2000 ms to spare, and doesn't flicker.
 */
const NOTICE_INTERVAL_MS = 3000

/** Who else is writing in the chat session, and how to tell them that the user is. */
export function useTypingIndicator(sessionId: string | null | undefined) {
  const { subscribe, sendToSession, isSessionSubscribed } = useWebSocket()
  const userId = userKeyOf(useAuth().dbUser)
  // The users are stored with the session and the user they belong to, so that a change of either
  // can be noticed while rendering.
  const [state, setState] = useState({ sessionId, userId, users: NOBODY_TYPING })
  // Emptied during the render and not in an effect, so the writers of the last session are not
  // shown for a moment in the new one.
  if (state.sessionId !== sessionId || state.userId !== userId)
    setState({ sessionId, userId, users: NOBODY_TYPING })

  useEffect(() => {
    if (!sessionId) return undefined
    return subscribe('chat', sessionId, (_text, frame) =>
      setState((state) => {
        // A frame that says nothing new gives back the same map, and then the same state, so React
        // has nothing to draw again. Most frames of a streaming answer are of that sort.
        const users = typingAfterFrame(state.users, frame, userId, Date.now())
        return users === state.users ? state : { ...state, users }
      }),
    )
  }, [subscribe, sessionId, userId])
  const { users } = state
  const forget = () =>
    setState((state) => {
      const users = stillTyping(state.users, Date.now())
      return users === state.users ? state : { ...state, users }
    })
  // Ticks only while somebody is listed. An entry therefore goes up to a second after its time is
  // up.
  useInterval(forget, 1000, { enabled: users.size > 0, runInBackground: true })

  // Minus infinity lets the very first notice through, whatever the clock says.
  const lastNotice = useRef(-Infinity)
  const notifyTyping = () => {
    const now = Date.now()
    if (!sessionId || now - lastNotice.current < NOTICE_INTERVAL_MS) return
    // Kept for later it would tell something untrue.
    if (!isSessionSubscribed('chat', sessionId)) return
    // Noted only once both checks have passed, so a notice that couldn't go out doesn't hold back
    // the next one.
    lastNotice.current = now
    sendToSession(sessionId, { type: 'typing' })
  }
  return { typingUserIds: [...users.keys()], notifyTyping }
}

interface TypingIndicatorProps {
  userIds: readonly string[]
  orgUsers: readonly OrgUser[]
}

/** Stands above the composer. The live region is there before anybody writes, so that it is heard. */
export function TypingIndicator({ userIds, orgUsers }: TypingIndicatorProps) {
  // Keeps the order and length of userIds, so that index 0 is the same person in all three lists.
  // An id that isn't found still counts, as "Someone".
  const users = userIds.map((id) => findOrgUser(orgUsers, id))
  const names = users.map((user) => orgUserDisplayName(user, 'Someone'))
  return (
    <div aria-live="polite">
      {names.length > 0 && (
        <p className="inline-flex max-w-full items-center gap-2 rounded-full border border-border bg-surface-raised py-0.5 pr-3 pl-0.5 text-sm text-muted-foreground">
          <MemberAvatar label={names[0]} userId={userIds[0]} member={users[0]} size="2xs" />
          <span aria-hidden className="typing-dots">
            <span />
            <span />
            <span />
          </span>
          <span className="truncate">
            {typingSentence(names).map(({ text, isName }, place) => (
              // oxlint-disable-next-line react/no-array-index-key -- names may be the same
              <span key={place} className={isName ? 'font-medium text-foreground' : undefined}>
                {text}
              </span>
            ))}
          </span>
        </p>
      )}
    </div>
  )
}
