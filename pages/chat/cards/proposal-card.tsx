/** A change that an agent may not make itself: the user makes it, or doesn't. */
import { useMemo, useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { shownPath } from '@/core/accounts/navigate-to'
import { useOrgUsers, useProjects, useTopics } from '@/core/data/shared-lists'
import { messageOf } from '@/core/message-of'
import type { Project } from '@/core/records'
import { isProjectReady } from '@/core/project-readiness'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { orgUserDisplayName } from '@/ui/members'
import { Select, SelectItem } from '@/ui/select'
import type { PolicyCallbacks } from './policy-decisions'
import type { ToolCallPolicy } from '../engine/message/chat-message'
import { answerAsk, type SpecialCardProps } from './ask-answer'
import { AskCardShell } from './ask-card-shell'
import type { AgentProposal } from './ask-payloads'
import { proposalCopy } from './proposal-copy'
import { saveProposal } from './save-proposal'
import { useFailure } from './use-failure'
import { usePolicyAnnouncement } from './use-policy-announcement'

const isWorkable = ({ status, file_system_type, git_binding }: Project): boolean =>
  (status ?? 'active') === 'active' &&
  isProjectReady({
    isGitProject: file_system_type === 'git',
    provisioningStatus: git_binding?.provisioning_status,
  })

async function answerOrFail(
  policy: ToolCallPolicy,
  answer: string,
  callbacks: PolicyCallbacks,
): Promise<void> {
  const failure = await answerAsk(policy, answer, callbacks)
  if (failure) throw failure.error
}

export function ProposalCard({
  policy,
  proposal,
  ...callbacks
}: SpecialCardProps & { proposal: AgentProposal }) {
  const { activeWorkspaceId } = useAuth()
  const navigate = useNavigate()
  const [acting, setActing] = useState<'save' | 'skip'>()
  const [error, setError] = useFailure()
  const [pickedId, setPickedId] = useState<string>()

  const isThread = proposal.kind === 'project_thread'
  const { users } = useOrgUsers({ enabled: 'userIds' in proposal })
  const { topics } = useTopics({ enabled: proposal.kind === 'channel_members' })
  const { projects } = useProjects({ enabled: isThread })
  const workable = isThread ? projects.filter(isWorkable) : []
  const projectId = pickedId ?? (workable.length === 1 ? workable[0]!.id : undefined)

  const channelTitle =
    proposal.kind === 'channel_members'
      ? topics.find(({ id }) => id === proposal.channelId)?.title
      : undefined
  const copy = useMemo(() => {
    const usersById = new Map(users.map((user) => [user.id, user]))
    const nameOf = (userId: string) =>
      orgUserDisplayName(usersById.get(userId), 'Someone outside your directory')
    return proposalCopy(proposal, nameOf, channelTitle)
  }, [proposal, users, channelTitle])
  usePolicyAnnouncement(policy, `Waiting for your answer: ${copy.title}`)

  const save = async () => {
    const chosen = isThread ? { ...proposal, projectId: projectId ?? '' } : proposal
    // The card itself goes with its answer.
    const path = shownPath()
    const made = await saveProposal(chosen, activeWorkspaceId ?? '')
    await answerOrFail(policy, made?.id ?? 'Saved', callbacks)
    if (made?.page && shownPath() === path) void navigate(made.page.path, { state: made.page.state })
  }
  const act = async (which: 'save' | 'skip') => {
    setActing(which)
    setError(null)
    try {
      await (which === 'save' ? save() : answerOrFail(policy, 'Skip', callbacks))
    } catch (failure) {
      callbacks.onToolCallUpdated?.(policy)
      setError(messageOf(failure, 'Could not save. Try again.'))
    }
    setActing(undefined)
  }
  return (
    <AskCardShell
      tone="question"
      icon={<copy.icon />}
      title={copy.title}
      subtitle={copy.subtitle}
      note={copy.note}
      error={error}
      actions={
        <>
          <Button
            variant="quiet"
            busy={acting === 'skip'}
            disabled={acting === 'save'}
            onClick={() => void act('skip')}
          >
            Dismiss
          </Button>
          <Button
            variant="primary"
            busy={acting === 'save'}
            disabled={acting === 'skip' || (isThread && !projectId)}
            onClick={() => void act('save')}
          >
            {copy.action}
          </Button>
        </>
      }
    >
      {isThread && (
        <Field label="Project" className="mt-3">
          <Select
            value={projectId}
            onValueChange={setPickedId}
            disabled={workable.length === 0}
            placeholder={workable.length === 0 ? 'No project to start it in' : 'Choose a project'}
          >
            {workable.map(({ id, name }) => (
              <SelectItem key={id} value={id}>
                {name}
              </SelectItem>
            ))}
          </Select>
        </Field>
      )}
      <section
        aria-label={copy.bodyLabel}
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls
        tabIndex={0}
        className="mt-3 max-h-48 overflow-y-auto rounded-lg bg-surface-sunken px-3 py-2 text-sm wrap-anywhere whitespace-pre-wrap"
      >
        {copy.body}
      </section>
    </AskCardShell>
  )
}
