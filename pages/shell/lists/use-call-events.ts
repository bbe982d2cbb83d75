/*
 * Passes every jam update, whether it comes over the workspace's or the user's events, to
 * noteJamUpdate and then decides whether the call should ring. An update rings only while the call
 * is active and the user is not among its people. A ring event skips those conditions and goes
 * straight to the check for windows already open, which both ways share.
 */
import { useEffect } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { isUser } from '@/core/accounts/user-key'
import { noteJamUpdate } from '@/core/data/jams'
import { desktopBridge } from '@/core/desktop/bridge'
import { useCompanyEvents } from '@/core/realtime/company-events'
import type { JamUpdateEvent } from '@/core/realtime/event-frames'
import { useUserEvents } from '@/core/realtime/user-events'
import type { Jam } from '@/core/records'
import {
  forgetJamCallWindow,
  isJamCallWindowOpen,
  isJamPopupOpen,
  openJamCall,
  shouldRingIncomingJam,
} from '@/jam/call-windows'

function ring(kind: Jam['anchor_type'] | undefined, id: string | undefined, isDue = () => true): void {
  if ((kind !== 'topic' && kind !== 'dm') || !id) return
  // isDue comes last, so shouldRingIncomingJam isn't consulted for a call that already has a
  // window.
  if (!isJamPopupOpen(kind, id) && !isJamCallWindowOpen(kind, id) && isDue()) openJamCall(kind, id)
}

/** Notes how the calls of the workspace go on, and lets those ring in which the user doesn't take part. */
export function useCallEvents(): void {
  const { activeWorkspaceId: companyId, dbUser } = useAuth()

  const onJamUpdate = (jam: JamUpdateEvent) => {
    noteJamUpdate(companyId, jam)
    const { anchor_type, anchor_id, status, started_by, left_by, participants, jam_id, started_at } = jam
    // Includes whoever has just left, so leaving a call doesn't make it ring for that same user.
    const people = [started_by, left_by, ...(participants ?? []).map(({ user_id }) => user_id)]
    const isMine = people.some((id) => isUser(dbUser, id))
    if (status !== 'active' || isMine || !jam_id || !started_at) return
    ring(anchor_type, anchor_id, () => shouldRingIncomingJam(jam_id, started_at))
  }
  useCompanyEvents({ companyId, onJamUpdate })
  useUserEvents({
    companyId,
    onJamUpdate,
    onJamRing: ({ anchor_type, anchor_id }) => ring(anchor_type, anchor_id),
  })

  useEffect(() => desktopBridge()?.onJamCallWindowClosed?.(forgetJamCallWindow), [])
}
