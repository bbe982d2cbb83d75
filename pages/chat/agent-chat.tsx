/*
 * Draws the page of one agent thread: a top bar with the page's title, and the conversation below
 * it. The route names the thread, the signed-in company completes the query key, and a placeholder
 * stands in as long as there is no thread data.
 */
import { useLocation, useParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { threadsApi } from '@/core/endpoints/threads'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedQuery } from '@/core/query/use-cached-query'
import { cn } from '@/ui/cn'
import { PageToCome } from '@/ui/page-to-come'
import { headerTitleClass } from '@/ui/text-styles'
import { RightPanelToggleButton, TopBar } from '@/workspace/layout-slots'
import { usePageLabel } from '@/workspace/page-names'
import { PlainConversation } from './plain-conversation'

export function AgentChat() {
  const title = usePageLabel(useLocation().pathname)
  // 'new' also stands for a missing parameter and switches the query off, so it is never fetched
  // as an id.
  const { threadId = 'new' } = useParams()
  const { company } = useAuth()
  const { data: thread } = useCachedQuery({
    queryKey: queryKeys.projects.thread(company?.id, threadId),
    queryFn: () => threadsApi.get(threadId),
    enabled: Boolean(company) && threadId !== 'new',
  })
  // The key mounts the conversation anew for another thread, so no state is carried over.
  return (
    <>
      <TopBar>
        <span className={cn('min-w-0 flex-1 truncate', headerTitleClass)}>{title}</span>
        <RightPanelToggleButton />
      </TopBar>
      {thread ? <PlainConversation key={thread.id} thread={thread} /> : <PageToCome name="Agent thread" />}
    </>
  )
}
