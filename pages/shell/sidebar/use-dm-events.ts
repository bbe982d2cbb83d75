import { useEffect } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { dmsApi } from '@/core/endpoints/dms'
import { useCompanyEvents } from '@/core/realtime/company-events'
import { useWebSocket } from '@/core/realtime/web-socket-provider'
import type { DmConversation } from '@/core/records'
import { changeDms, changeEntry, putEntry } from '../lists/cached-lists'

/** Something was said in the conversation, which brings it to the front. */
export const touchDm =
  (id: string, time: string) =>
  (dms: DmConversation[]): DmConversation[] => {
    const dm = dms.find((one) => one.id === id)
    if (!dm || (dm === dms[0] && dm.last_message_at === time)) return dms
    return [{ ...dm, last_message_at: time }, ...dms.filter((one) => one !== dm)]
  }

/** Keeps the list of direct messages in step with what happens in the workspace. */
export function useDmEvents(dms: readonly DmConversation[], refetch: () => unknown): void {
  const { activeWorkspaceId: companyId } = useAuth()
  const { subscribeUserEvents } = useWebSocket()

  useEffect(
    () =>
      subscribeUserEvents((_text, { type, company_id }) => {
        if (type === 'dm_added' && company_id === companyId) refetch()
      }),
    [subscribeUserEvents, companyId, refetch],
  )

  useCompanyEvents({
    companyId,
    onThreadActivity: ({ thread_key, last_message_at }) => {
      if (thread_key) changeDms(touchDm(thread_key.trim(), last_message_at ?? new Date().toISOString()))
    },
    onThreadRenamed: ({ thread_id, title }) => {
      if (!thread_id || !dms.some(({ id }) => id === thread_id)) return
      const name = title?.trim()
      if (name) changeDms(changeEntry<DmConversation>(thread_id, { title: name, display_name: name }))
      else
        dmsApi.get(thread_id).then(
          (dm) => changeDms(putEntry(dm)),
          () => {
            // The old name stays until the list is read again.
          },
        )
    },
  })
}
