/*
 * Puts together the page of a channel or of a thread that was opened by its id. The record read by
 * id gives the project, and with it the worktree; the talk built on them provides the engine and
 * the people for the parts below. Members are read once here and shared by the header, the dialog,
 * the composer and the settings panel. The settings panel shares its place with the artifacts, a
 * profile and the browser, and gives way to each of them.
 */
import { Bot } from 'lucide-react'
import { useLayoutEffect, useMemo } from 'react'
import { useParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { useBrowserPanelStore } from '@/core/browser-panel'
import { isDesktopApp } from '@/core/desktop/bridge'
import { useOrgDirectory } from '@/core/data/shared-lists'
import { threadGitSessionId } from '@/core/git-sessions'
import type { BroadcastScope } from '@/core/markup/mentions'
import { useTopicJam } from '@/jam/use-jam'
import { setThreadPendingApproval } from '@/workspace/lists/thread-marks'
import { projectView } from '@/workspace/project-view'
import { projectVisual } from '@/workspace/project-visual'
import { resolveAccessUserIds } from '@/ui/access-options'
import { AgentAvatarToneContext } from '@/ui/mascot'
import { useRightPanelStore } from '@/workspace/layout-store'
import { useDashboardOutletContext } from '@/workspace/outlet-context'
import { useProfilePopover } from '@/chat/place/profile-popover'
import { ChannelHashIcon } from '../channel-hash-icon'
import { invokesAgent } from '@/chat/composer/invokes-agent'
import { usePersistedModelType } from '@/chat/composer/model-type'
import { Conversation } from '@/chat/conversation/conversation'
import { NoOrganization, WarningBanner } from '@/chat/conversation/conversation-notices'
import { sendConversationMessage } from '@/chat/conversation/send-message'
import { tellFailure } from '@/ui/tell-failure'
import { useTalk } from '../parts/use-talk'
import { useChromeExecutorStatus } from '../parts/use-chrome-executor-status'
import { ArtifactPanelStore, openFileArtifact, useArtifactPanel } from '@/chat/place/artifact-panel'
import type { ConversationPlace } from '@/chat/place/conversation-place'
import { ConversationUnavailable } from '@/chat/conversation/conversation-unavailable'
import { useThreadProject } from '../threads/thread-records'
import { useWrittenFiles } from '../threads/use-written-files'
import { ChannelSettingsPanel } from './channel-settings-panel'
import { ConversationHeader } from './conversation-header'
import { ConversationMembersDialog } from './conversation-members-dialog'
import { useConversationMembers } from './use-conversation-members'
import { useConversationRecord } from './use-conversation-record'

const TOPIC_BROADCASTS: readonly BroadcastScope[] = ['all', 'here', 'channel']
/**
 * A thread is not a channel, so that broadcast is not offered in it.
 */
const THREAD_BROADCASTS: readonly BroadcastScope[] = ['all', 'here']

/**
 * The settings of each channel are hidden at first, and share their place with the agent's artifacts: whatever was
 * opened last is there. Other pages find their panel as they left it.
 */
function useSettingsPlace(topicId: string | null): void {
  // A layout effect runs before the browser paints, so a panel left open elsewhere does not flash
  // up in the channel.
  useLayoutEffect(() => {
    // A thread has no settings panel and leaves the store as it is.
    if (topicId === null) return undefined
    const { open: wasOpen, setOpen } = useRightPanelStore.getState()
    // Closes the panel for this channel and keeps the state of the other pages beside it, to be
    // put back on leaving.
    useRightPanelStore.setState({ open: false, openElsewhere: wasOpen })
    // Each store closes the other one's panel when its own opens. This does not go round in
    // circles, because a closing panel makes neither listener act.
    const ends = [
      useRightPanelStore.subscribe(({ open }) => open && ArtifactPanelStore.getState().hidePanel()),
      ArtifactPanelStore.subscribe(({ panelOpen }) => panelOpen && setOpen(false)),
    ]
    return () => {
      // The listeners end before the state is put back; otherwise a panel that opens again for the
      // next page would hide the artifacts.
      for (const end of ends) end()
      // The window may have become too narrow for it.
      useRightPanelStore.setState(({ openElsewhere: open = wasOpen }) => ({ open, openElsewhere: undefined }))
    }
  }, [topicId])
}

/** Stands at two routes: of channels, and of threads that are opened by their id alone. */
export function ThreadChat() {
  // Only one of the two routes has a topicId, and its presence decides which kind of conversation
  // this is.
  const { topicId, threadId = '' } = useParams()
  const { company } = useAuth()
  // Without an organization the conversation page is not mounted, so none of its reads starts.
  if (!company) return <NoOrganization purpose="threads" />
  const id = topicId ?? threadId
  // The key mounts a new page for each id, so no state of one conversation gets into the next.
  return <ConversationPage key={id} kind={topicId ? 'topic' : 'thread'} id={id} />
}

interface ConversationPageProps {
  /**
   * Fixed for the life of the page, as another conversation mounts a new one.
   */
  kind: 'topic' | 'thread'
  id: string
}

/** A channel, in which the agent answers when it is mentioned, or a thread that was opened by its id alone. */
function ConversationPage({ kind, id }: ConversationPageProps) {
  const isTopic = kind === 'topic'
  const { activeWorkspaceId: companyId } = useAuth()
  const { openProjectSettings } = useDashboardOutletContext()
  const { groups: orgGroups } = useOrgDirectory()
  // The record is missing at first. The hooks below run all the same and have to cope without it.
  const { record, error } = useConversationRecord(kind, id)
  // An empty id counts as no project, just like a missing one.
  const projectId = record?.project_id || null
  const project = useThreadProject(projectId)
  const [modelType, setModelType] = usePersistedModelType()
  const { online: isChromeOnline } = useChromeExecutorStatus()
  // Called for threads too, since a hook can't be left out, but switched off for them.
  const jam = useTopicJam({ companyId, topicId: id, enabled: isTopic })
  useSettingsPlace(isTopic ? id : null)

  // Only a thread in a git project can have a worktree. For a channel it stays undefined, even
  // when its project uses git.
  const hasWorktree = !isTopic && project?.file_system_type === 'git'
  const worktree = (hasWorktree && record && threadGitSessionId(record)) || undefined
  // Used twice: for the files that the agent reports as written, and for a file that is opened
  // after its content has changed.
  const noteFileWritten = useWrittenFiles(project, worktree)
  const conversation = useTalk(kind, id, record, {
    projectId,
    onPendingApprovalChange: setThreadPendingApproval,
    onFileWritten: noteFileWritten,
  })
  const { engine, currentUserId, orgUsers } = conversation

  // Errors go into the engine's state, from which the members dialog reads them.
  const members = useConversationMembers({
    kind,
    conversationId: id,
    onError: engine.operations.setError,
  })
  const { userIds, groupIds, areKnown } = members
  // Joins those chosen directly with those in the chosen groups. With two people chosen and a
  // group of three that includes one of them, a channel counts four. A thread's header counts only
  // the chosen ids. The memo keeps the same set until one of its inputs changes.
  const idsWithAccess = useMemo(
    () => resolveAccessUserIds(userIds, groupIds, orgUsers),
    [userIds, groupIds, orgUsers],
  )
  const isProfileOpen = useProfilePopover((state) => state.open)
  // The hook stands first, so that it is called at each render; the state of the browser panel
  // counts in the desktop app alone.
  const isBrowserOpen = useBrowserPanelStore((state) => state.open) && isDesktopApp()
  const areArtifactsOpen = useArtifactPanel((state) => state.panelOpen)

  const openFile: ConversationPlace['openFile'] = (path, { contentChanged = false } = {}) => {
    // A conversation without a project falls back to the one selected in the workspace. It is read
    // at the moment of the click, so the page need not render again when the selection changes.
    const fileProjectId = projectId ?? projectView.getState().selectedProjectId
    // Comes before the opening, so that the view already knows to look for the new content.
    // Without a project of the conversation's own this does nothing, even if the selected project
    // then opens the file.
    if (contentChanged) noteFileWritten(path)
    if (fileProjectId) openFileArtifact(path, fileProjectId, worktree)
    else tellFailure("Couldn't open the file", new Error('Open its project first, and then the file again.'))
  }

  // Only a channel gives its draft a name, which contains its id and so differs from channel to
  // channel.
  const draftName = isTopic ? `topic:${id}` : null
  // Stands after the last hook, because React needs the same hooks at each render. It covers both
  // the time of loading and a failed read.
  if (!record)
    return <ConversationUnavailable error={error} draftName={draftName} loading="Loading thread..." />
  const { title } = record
  // A message in a thread is sent with the agent invoked, whatever it says; in a channel its text
  // decides. The settings panel is given the same record as the header, so both show the same
  // description.
  return (
    <div className="flex min-h-0 flex-1">
      <div data-chat-composer-root className="relative flex min-h-0 min-w-0 flex-1 flex-col">
        <ConversationHeader
          record={record}
          isTopic={isTopic}
          project={project}
          jam={jam}
          orgUsers={orgUsers}
          memberCount={areKnown ? (isTopic ? idsWithAccess.size : userIds.length) : null}
          onMembers={() => (members.isOpen ? members.cancel() : members.open())}
        />
        <WarningBanner text={jam.error} />
        <ConversationMembersDialog members={members} isTopic={isTopic} engine={engine} />
        <AgentAvatarToneContext value={project && !isTopic ? projectVisual(project).hueClass : undefined}>
          <Conversation
            conversation={conversation}
            draftName={draftName}
            onSend={(text, files) =>
              sendConversationMessage(conversation, {
                text,
                files,
                modelType,
                invokesAgent: !isTopic || invokesAgent(text),
              })
            }
            isAmongPeople
            worktreeSessionId={worktree}
            openFile={openFile}
            isTopic={isTopic}
            emptyIcon={isTopic ? <ChannelHashIcon className="size-6" /> : <Bot />}
            emptyTitle={title}
            emptySubtitle={
              isTopic
                ? 'Team discussion — mention @orvel or use a /skill command when you want the agent to reply.'
                : 'This is the very beginning of your conversation in this thread.'
            }
            suggestedPrompts={
              isTopic
                ? [
                    `@orvel Summarize what we've discussed in ${title || 'this channel'}`,
                    '@orvel What are the next steps here?',
                  ]
                : [
                    `@orvel Help me with ${title || 'this thread'}`,
                    "Summarize what we've discussed so far",
                    'What are the next steps here?',
                  ]
            }
            onAddGroupMentionMembers={(ids) =>
              isTopic ? members.open(ids) : openProjectSettings('members', projectId)
            }
            composer={{
              mentions: {
                broadcasts: isTopic ? TOPIC_BROADCASTS : THREAD_BROADCASTS,
                chrome: isChromeOnline,
                groups: true,
              },
              placeholder: isTopic ? 'Message the team or @orvel' : `Message ${title}`,
              topicMemberUserIds: isTopic ? idsWithAccess : undefined,
              modelType,
              onModelTypeChange: setModelType,
            }}
          />
        </AgentAvatarToneContext>
      </div>
      {isTopic && !isProfileOpen && !isBrowserOpen && !areArtifactsOpen && (
        <ChannelSettingsPanel
          key={id}
          topic={record}
          members={members.query}
          people={orgUsers.filter((user) => idsWithAccess.has(user.id))}
          groups={orgGroups.filter((group) => groupIds.includes(group.id))}
          currentUserId={currentUserId}
          onAddPeople={() => members.open()}
        />
      )}
    </div>
  )
}
