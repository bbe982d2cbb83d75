/*
 * Shows one direct message with its header, its rename dialog and its messages. The record comes
 * from its own reading or, until that is there, from the sidebar's list; it feeds `useTalk`, whose
 * result drives both the message list and sending. A rename goes to the server first and is then
 * announced by a window event, while the sidebar's list is marked as outdated.
 */
import { MessageCircle } from 'lucide-react'
import { useState } from 'react'
import { useLocation, useNavigate, useParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { dmsApi } from '@/core/endpoints/dms'
import type { BroadcastScope } from '@/core/markup/mentions'
import { outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useDMJam } from '@/jam/use-jam'
import { checkName, type MemberEdit } from '@/core/shared-edit'
import { dmParticipantsLabel } from '@/ui/members'
import { invokesAgent } from '@/chat/composer/invokes-agent'
import { Conversation } from '@/chat/conversation/conversation'
import { NoOrganization, WarningBanner } from '@/chat/conversation/conversation-notices'
import { useOpenedRecord } from '../parts/follow-others'
import { useInitialMessage } from '../parts/initial-message'
import { sendConversationMessage } from '@/chat/conversation/send-message'
import { useTalk } from '../parts/use-talk'
import { ConversationUnavailable } from '@/chat/conversation/conversation-unavailable'
import { RenameThreadDialog } from '../rename-thread-dialog'
import { DmHeader } from './dm-header'

/**
 * Offered from three participants on. With two, the user and one other, there is nobody more to
 * reach, and the list of broadcasts stays empty.
 */
const EVERYBODY: readonly BroadcastScope[] = ['all', 'here']

export function DmChat() {
  const { dmId = '' } = useParams()
  const { company } = useAuth()
  return company ? <DmPage dmId={dmId} /> : <NoOrganization purpose="direct messages" />
}

/** People among themselves, or one alone. The agent answers when it is mentioned. */
function DmPage({ dmId }: { dmId: string }) {
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const { activeWorkspaceId: companyId } = useAuth()
  // Shared by the page's query and by the rereading in `rename`, so both fill the same key in the
  // same way.
  const queryFn = () => dmsApi.get(dmId)
  // `dm` can be there along with an `error`, for instance when the reading failed but the sidebar
  // still lists the conversation. Only a missing `dm` closes the page.
  const { record: dm, error } = useOpenedRecord(dmId, {
    queryKey: (company) => queryKeys.discuss.dm(company, dmId),
    queryFn,
    failure: '[DmChat] Failed to load DM:',
    listKey: queryKeys.discuss.dms,
  })
  const jam = useDMJam({ companyId, dmId })

  const conversation = useTalk('dm', dmId, dm, {
    initialMessage: useInitialMessage(true),
    // Replaces the history entry by the same path without state, so what was handed over there
    // isn't found again on a reload or a step back.
    onInitialMessageConsumed: () => void navigate(pathname, { replace: true, state: null }),
  })
  const { currentUserId, orgUsers } = conversation

  const [isRenaming, setIsRenaming] = useState(false)
  const rename = async (name: MemberEdit<string>) => {
    const queryKey = queryKeys.discuss.dm(companyId, dmId)
    // The title is read again before anything is sent, so the check compares with the present name
    // and not with the one the page was opened with. If the reading or the check throws, no rename
    // is sent.
    checkName(name, (await queryClient.readAgain({ queryKey, queryFn })).title ?? '')
    const title = name.mine
    const renamed = await dmsApi.rename(dmId, title)
    // Every part of the application that shows the name listens for this.
    const names = { title: renamed?.title || title, display_name: renamed?.display_name }
    // The event's name and `thread_id` must match what `useDm` listens for; its listener patches
    // the record under the same query key. Without a title in the answer, the name that was typed
    // is announced.
    window.dispatchEvent(new CustomEvent('dm:renamed', { detail: { thread_id: dmId, ...names } }))
    // Not awaited, so the dialog needn't wait for the sidebar's list.
    void outdate(queryKeys.discuss.dms(companyId))
  }

  // The same name serves the page while it loads and the conversation after it, so both work on
  // one draft.
  const draftName = `dm:${dmId}`
  // Every hook stands above this return, as React needs the same hooks in the same order on each
  // render.
  if (!dm)
    return <ConversationUnavailable error={error} draftName={draftName} loading="Loading conversation..." />
  // The participants include the user, so a single one means notes to oneself.
  const isAlone = dm.participant_user_ids.length <= 1
  return (
    <div data-chat-composer-root className="relative flex min-h-0 flex-1 flex-col bg-surface-main">
      <DmHeader
        dm={dm}
        currentUserId={currentUserId}
        orgUsers={orgUsers}
        jam={jam}
        onRename={() => setIsRenaming(true)}
      />
      <WarningBanner text={jam.error} />
      {isRenaming && (
        <RenameThreadDialog
          entityLabel="conversation"
          name={dm.title ?? ''}
          onRename={rename}
          failure="Couldn't rename the conversation"
          onFailure={(failure) => console.error('[DmChat] Failed to rename DM:', failure)}
          onDone={() => setIsRenaming(false)}
        />
      )}
      <Conversation
        conversation={conversation}
        draftName={draftName}
        onSend={(text, files) =>
          sendConversationMessage(conversation, {
            text,
            files,
            modelType: 'default',
            invokesAgent: invokesAgent(text),
          })
        }
        isAmongPeople
        isDm
        emptyIcon={<MessageCircle />}
        emptyTitle={dm.display_name}
        emptySubtitle={
          isAlone
            ? 'This is your space — jot notes, draft messages, or keep things handy for later.'
            : `This is the very beginning of your direct message history with ${dmParticipantsLabel(dm.participant_user_ids, currentUserId, orgUsers)}.`
        }
        composer={{
          mentions: { broadcasts: dm.participant_user_ids.length > 2 ? EVERYBODY : [] },
          placeholder: `Message ${dm.display_name} or @orvel`,
        }}
      />
    </div>
  )
}
