/** A change that an agent may not make itself: the user makes it, or doesn't. */
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { shownPath } from '@/core/accounts/navigate-to'
import { useOrgUsers, useProjects } from '@/core/data/shared-lists'
import type { Project } from '@/core/records'
import { isProjectReady } from '@/core/project-readiness'
import { Button } from '@/ui/button'
import { Versions } from '@/ui/changed-elsewhere'
import { Field } from '@/ui/field'
import { findOrgUser, orgUserDisplayName } from '@/ui/members'
import { LoadedList } from '@/ui/loaded-list'
import { Select, SelectItems } from '@/ui/select'
import type { ToolCallPolicy } from '../engine/message/chat-message'
import { useAskSteps } from './ask-answer'
import { AskCardShell } from './ask-card-shell'
import type { AgentProposal } from './ask-payloads'
import { useDoneOnce } from './kept-answers'
import { proposalCopy, useProposedChannel } from './proposal-copy'
import { ReplacesText, saveProposal } from './save-proposal'
import { usePolicyAnnouncement } from './use-policy-announcement'

/**
 * A project without a status counts as active.
 */
const isWorkable = (project: Project): boolean =>
  (project.status ?? 'active') === 'active' && isProjectReady(project)

interface ProposalCardProps {
  policy: ToolCallPolicy
  proposal: AgentProposal
}

/**
 * Saving and dismissing both go through `run`. `running` names the step at work: its button shows
 * busy, and the other one is disabled meanwhile.
 */
export function ProposalCard({ policy, proposal }: ProposalCardProps) {
  const { activeWorkspaceId } = useAuth()
  const navigate = useNavigate()
  const { running, error, run, answer } = useAskSteps<'save' | 'skip'>(policy)
  // Stays undefined until the user picks, so that a default can be told from a choice.
  const [pickedId, setPickedId] = useState<string>()

  const isThread = proposal.kind === 'project_thread'
  // Not every kind of proposal has `userIds`. The directory is asked for only when there is
  // somebody to name.
  const hasPeople = 'userIds' in proposal && proposal.userIds.length > 0
  const { users, ...people } = useOrgUsers({ enabled: hasPeople })
  const { projects, ...query } = useProjects({ enabled: isThread })
  const workable = isThread ? projects.filter(isWorkable) : []
  // The user's pick wins. A single workable project is taken without asking; with none or several
  // this stays undefined, and the main button stays disabled until there is a pick.
  const projectId = pickedId ?? (workable.length === 1 ? workable[0]!.id : undefined)

  const nameOf = (userId: string) =>
    orgUserDisplayName(findOrgUser(users, userId), 'Someone outside your directory')
  const copy = proposalCopy(proposal, nameOf, useProposedChannel(proposal))
  usePolicyAnnouncement(policy, `Waiting for your answer: ${copy.title}`)

  /** What the user sees before it is replaced. */
  const [replaced, setReplaced] = useState<ReplacesText>()
  // The first press has no `replaced`, so a text of others makes `saveProposal` throw. The next
  // press hands over that text as the one the user has seen and agreed to replace. The empty
  // project id only satisfies the type, as a thread can't be saved from here without a project.
  const carryOut = useDoneOnce(policy.tool_call_id, () =>
    saveProposal(
      isThread ? { ...proposal, projectId: projectId ?? '' } : proposal,
      activeWorkspaceId ?? '',
      replaced?.theirs,
    ),
  )
  const save = async () => {
    // The card itself goes with its answer.
    const path = shownPath()
    // The failure is kept for the comparison below and thrown on, so that the answer is not sent
    // for something that was not saved.
    const made = await carryOut().catch((failure: unknown) => {
      if (failure instanceof ReplacesText) setReplaced(failure)
      throw failure
    })
    // The agent gets the id of a new thread or channel. The other kinds make nothing with an id,
    // so it gets the word "Saved".
    await answer(made?.id ?? 'Saved')
    // Only a new thread brings a page. The user is taken there only if they are still where they
    // pressed the button; whoever has moved on in the meantime is left alone.
    if (made?.page && shownPath() === path) void navigate(made.page.path, { state: made.page.state })
  }
  // Built once because the list below takes it twice: as its content, and as what to show when the
  // directory is empty. A proposal without people passes `[body]` as its items, so the list is not
  // empty and nothing depends on the directory. Once `replaced` is set, both versions are shown
  // instead of this.
  const body = (
    <section
      aria-label={copy.bodyLabel}
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls
      tabIndex={0}
      className="mt-3 max-h-48 overflow-y-auto rounded-lg bg-surface-sunken px-3 py-2 text-sm wrap-anywhere whitespace-pre-wrap"
    >
      {copy.body}
    </section>
  )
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
            busy={running === 'skip'}
            disabled={running === 'save'}
            onClick={() => void run('skip', () => answer('Skip'))}
          >
            Dismiss
          </Button>
          <Button
            variant="primary"
            busy={running === 'save'}
            disabled={running === 'skip' || (isThread && !projectId)}
            onClick={() => void run('save', save, 'Could not save. Try again.')}
          >
            {copy.action}
          </Button>
        </>
      }
    >
      {isThread && (
        <Field label="Project" className="mt-3">
          <LoadedList inline query={query} name="projects" items={workable} empty="No project to start it in">
            <Select value={projectId} onValueChange={setPickedId} placeholder="Choose a project">
              <SelectItems of={workable.map(({ id, name }) => [id, name])} />
            </Select>
          </LoadedList>
        </Field>
      )}
      {replaced ? (
        <div className="mt-3">
          <Versions
            of={[
              { title: copy.bodyLabel, text: replaced.mine },
              { title: 'What is there now', text: replaced.theirs },
            ]}
          />
        </div>
      ) : (
        // Nobody is called a stranger before the directory is known.
        <LoadedList
          inline
          query={people}
          name="people"
          items={hasPeople ? users : [body]}
          empty={body}
          className="px-0"
        >
          {body}
        </LoadedList>
      )}
    </AskCardShell>
  )
}
