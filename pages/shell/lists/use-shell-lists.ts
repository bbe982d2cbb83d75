import { useEffect } from 'react'
import { useLocation } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { openConversation } from '@/workspace/open-conversation'
import { useRunUpdatedInvalidation } from './run-updates'
import { clearThreadMarks } from '@/workspace/lists/thread-marks'
import { useCallEvents } from './use-call-events'
import { useDmsUpkeep } from './use-dms-upkeep'
import { useFreshAccount } from './use-fresh-account'
import { useNewcomers } from './use-newcomers'
import { useThreadEvents } from './use-thread-events'
import { useThreadLoads } from './use-thread-loads'
import { useUnread } from './use-unread'

/**
 * Loads the lists of the active workspace and keeps them current; the layout runs it once. It never redraws the
 * layout for what happens in a thread. Answers whether the threads of every project have been read.
 */
export function useShellLists(selectedProjectId: string | null): boolean {
  const { activeWorkspaceId: companyId } = useAuth()
  const { dmId } = openConversation(useLocation().pathname)
  useUnread()
  useRunUpdatedInvalidation(companyId)
  useThreadEvents(selectedProjectId)
  useCallEvents()
  useDmsUpkeep(dmId)
  useFreshAccount()
  useNewcomers()
  useEffect(() => clearThreadMarks, [])
  return useThreadLoads(selectedProjectId)
}
