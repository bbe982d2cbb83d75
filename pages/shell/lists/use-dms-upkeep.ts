import { useEffect } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { dmsApi } from '@/core/endpoints/dms'
import { addEntry, changeEntry, putEntry } from '@/core/query/list-changes'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCompanyEvents } from '@/core/realtime/company-events'
import { useUserEvents } from '@/core/realtime/user-events'
import type { DmConversation } from '@/core/records'
import { changeDms, touchDm } from '@/workspace/lists/cached-lists'
import { isCurrent, type LoadTarget, shownWorkspaceId, useLoadTarget } from '@/workspace/lists/load-target'

interface DmNames {
  title?: string | undefined
  display_name?: string | undefined
}

/** What a page tells on the window when it has renamed a direct message. */
type DmRenamed = CustomEvent<(DmNames & { thread_id?: string }) | null>

/**
 * Keeps the list of direct messages, and what their pages know of them, in step with what happens to them, and lists the
 * one that is open.
 */
export function useDmsUpkeep(openDmId: string | null): void {
  const target = useLoadTarget()
  useEffect(() => {
    if (!target || !openDmId) return
    listDm(openDmId, target).catch(() => {
      // The page of the conversation says what is wrong with it.
    })
  }, [target, openDmId])

  const { activeWorkspaceId: companyId } = useAuth()
  useUserEvents({
    companyId,
    onDmAdded: () => void queryClient.invalidateQueries({ queryKey: queryKeys.discuss.dms(companyId) }),
  })
  useCompanyEvents({
    companyId,
    onThreadActivity: ({ thread_key, last_message_at }) => {
      if (thread_key) changeDms(touchDm(thread_key.trim(), last_message_at ?? new Date().toISOString()))
    },
    onThreadRenamed: ({ thread_id, title }) => {
      if (!thread_id) return
      if (title?.trim()) showNames(thread_id, { title })
      else if (companyId && isListed(companyId, thread_id)) void readDm(thread_id)
    },
  })
  useEffect(() => {
    window.addEventListener('dm:renamed', rename)
    return () => window.removeEventListener('dm:renamed', rename)
  }, [])
}

async function listDm(dmId: string, target: LoadTarget): Promise<void> {
  const queryKey = queryKeys.discuss.dms(target.companyId)
  const listed = await queryClient.fetchQuery({ queryKey, queryFn: dmsApi.list, staleTime: Infinity })
  if (listed.some(({ id }) => id === dmId)) return
  const dm = await dmsApi.get(dmId)
  if (isCurrent(target)) changeDms(addEntry(dm))
}

const isListed = (companyId: string, dmId: string): boolean =>
  queryClient.getQueryData(queryKeys.discuss.dms(companyId))?.some(({ id }) => id === dmId) ?? false

/** As the page of the conversation reads it. */
const changeRecord = (dmId: string, changes: Partial<DmConversation>): void =>
  queryClient.patch(queryKeys.discuss.dm(shownWorkspaceId(), dmId), (dm) => ({ ...dm, ...changes }))

function showNames(dmId: string, { title, display_name }: DmNames): void {
  const newTitle = title?.trim()
  const displayName = display_name?.trim() || newTitle
  if (!displayName) return
  const names = { display_name: displayName, ...(newTitle ? { title: newTitle } : {}) }
  changeDms(changeEntry<DmConversation>(dmId, names))
  changeRecord(dmId, names)
}

/** One that has lost its name is called after its people. */
async function readDm(dmId: string): Promise<void> {
  try {
    const dm = await dmsApi.get(dmId)
    changeDms(putEntry(dm))
    changeRecord(dmId, dm)
  } catch {
    // The old name stays until the list is read again.
  }
}

function rename(event: Event): void {
  const { thread_id, ...names } = (event as DmRenamed).detail ?? {}
  if (thread_id) showNames(thread_id.trim(), names)
}
