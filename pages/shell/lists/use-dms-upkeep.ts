import { useEffect } from 'react'
import { dmsApi } from '@/core/endpoints/dms'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { DmConversation } from '@/core/records'
import { addEntry, changeDms, changeEntry } from './cached-lists'
import { isCurrent, type LoadTarget, useLoadTarget } from './load-target'

/** What a page tells on the window when it has renamed a direct message. */
type DmRenamed = CustomEvent<{ thread_id?: string; title?: string; display_name?: string } | null>

/** Lists the conversation that is open, though the list doesn't know it yet, and follows renames. */
export function useDmsUpkeep(openDmId: string | null): void {
  const target = useLoadTarget()
  useEffect(() => {
    if (!target || !openDmId) return
    listDm(openDmId, target).catch(() => {
      // The page of the conversation says what is wrong with it.
    })
  }, [target, openDmId])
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

function rename(event: Event): void {
  const { thread_id, title, display_name } = (event as DmRenamed).detail ?? {}
  const newTitle = title?.trim()
  const displayName = display_name?.trim() || newTitle
  if (!thread_id || !displayName) return
  const names = { display_name: displayName, ...(newTitle ? { title: newTitle } : {}) }
  changeDms(changeEntry<DmConversation>(thread_id.trim(), names))
}
