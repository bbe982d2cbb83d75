/*
 * Drafts a pull request for a session, lets the user edit it, and then creates it or discards the
 * session. Loading has two stages: the session is read first, and the draft is made from that
 * result. `order` lays the typed text over the draft and is what gets sent. Creating and
 * discarding share one `useWork`, and while either runs the dialog can't be closed. A failed draft
 * still opens the fields, with the failure above them.
 */
import { countText } from '@/core/count-text'
import { GitBranchPlus } from 'lucide-react'
import { useState } from 'react'
import { projectsApi } from '@/core/endpoints/projects'
import { messageOf } from '@/core/message-of'
import { useAsyncValue } from '@/core/use-async-value'
import { Button } from '@/ui/button'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { Input, TextArea } from '@/ui/input'
import { LoadingNote } from '@/ui/states'
import { useWork } from '@/ui/use-work'
import { useMergePanelStore } from '@/chat/place/merge-panel'
import { GitDialogNotice } from './git-dialog-notice'
import type { GitSessionTarget } from './git-session-target'
import { createPullRequest, describePrError, draftPullRequest } from './pull-request-draft'

interface PullRequestDraftDialogProps {
  target: GitSessionTarget
  onClose: () => void
  /** The session is gone. */
  onDiscarded: () => void
  onPrCreated: () => void
  onCreateAgentOnWorktree: (sessionId: string) => void
}

/**
 * Returns the target beside its session, so the drafting stage gets a matching pair as its single
 * input.
 */
const readSession = async (target: GitSessionTarget) => ({
  target,
  session: await projectsApi.getGitSession(target.projectId, target.sessionId),
})

/** Once the session is there. */
const draftFor = async (read?: Awaited<ReturnType<typeof readSession>>) =>
  read && draftPullRequest(read.target, read.session)

const UNDRAFTED = 'Failed to draft pull request'
const UNCREATED = 'Failed to create pull request'

/** Stands as long as it is open: the next one drafts anew. */
export function PullRequestDraftDialog({
  target,
  onClose,
  onDiscarded,
  onPrCreated,
  onCreateAgentOnWorktree,
}: PullRequestDraftDialogProps) {
  const { projectId, sessionId, defaultBranch } = target
  // Holds on to the first target, so a new but equal object from the parent can't pass for another
  // session to load.
  const [opened] = useState(target)
  const { value: read, error: unread } = useAsyncValue(opened, readSession, UNDRAFTED)
  // Depends on `read`: while that is missing, `draftFor` yields undefined, and the dialog still
  // counts as drafting.
  const { value: draft, error: undrafted } = useAsyncValue(read, draftFor, UNDRAFTED)
  const session = read?.session
  const failure = unread ?? undrafted
  // Holds only the fields the user has touched. A missing key means that the draft's value still
  // applies.
  const [typed, setTyped] = useState<{ title?: string; body?: string }>({})
  // Later entries win: fallbacks and session values, then the draft, then what was typed. A draft
  // titled "Fix" with "Fix login" typed gives "Fix login" and keeps the draft's body. An emptied
  // title counts as typed too, so it stays empty and disables "Create PR".
  const order = {
    title: '',
    body: '',
    headBranch: session?.branch_name ?? '',
    headCommitSha: session?.head_commit_sha ?? '',
    changedFilesCount: session?.changed_files_count ?? 0,
    ...draft,
    ...typed,
  }

  const { running: sending, failure: sendingFailure, run } = useWork<'pr' | 'discard'>()
  const [isAsking, setIsAsking] = useState(false)
  // A failure ends the drafting as well; otherwise the loading note would stay and the fields
  // would never appear.
  const isDrafting = !draft && !failure
  /** Until the answer is there the dialog stays, so that none is missed. */
  const isSending = sending !== undefined
  // Disables the fields in both phases, whereas closing is held back only while sending. A dialog
  // that is still drafting can be left.
  const isBusy = isDrafting || isSending
  // Shows one text at a time: nothing while sending, then the failure of the last sending, then a
  // loading failure, then the draft's warning. Only the loading failure is put into words here,
  // because `create` has already done so for its own.
  const notice = isSending ? null : (sendingFailure ?? (failure ? describePrError(failure) : draft?.warning))

  // The parent is told as soon as the pull request exists, even if the dialog has gone in the
  // meantime. Closing and opening the panel depend on `isStillHere`, so a late answer doesn't open
  // a panel for somebody who has moved on.
  const create = async (isStillHere: () => boolean) => {
    try {
      await createPullRequest(target, order)
    } catch (error) {
      // Rewords the failure before `run` receives it, since `notice` shows that text unchanged.
      // The first error is kept as the cause.
      throw new Error(describePrError(messageOf(error, UNCREATED)), { cause: error })
    }
    onPrCreated()
    if (!isStillHere()) return
    onClose()
    useMergePanelStore.getState().openPrPanel(projectId, sessionId)
  }
  // Runs only after the confirmation. As in `create`, the parent hears of the result in any case,
  // and only a dialog that is still there closes itself. A failed request skips both steps and
  // leaves the dialog open.
  const discard = async (isStillHere: () => boolean) => {
    await projectsApi.discardSession(projectId, sessionId)
    onDiscarded()
    if (isStillHere()) onClose()
  }

  return (
    <Dialog
      open
      onOpenChange={() => !isSending && onClose()}
      size="lg"
      title="Create pull request"
      description={`Review the draft, edit if needed, then create the pull request into ${defaultBranch}.`}
      footer={
        <>
          <Button
            className="mr-auto text-danger"
            variant="ghost"
            busy={sending === 'discard'}
            disabled={isBusy && sending !== 'discard'}
            onClick={() => setIsAsking(true)}
          >
            Discard session
          </Button>
          <Button disabled={isSending} onClick={onClose}>
            Cancel
          </Button>
          <Button
            variant="primary"
            busy={sending === 'pr'}
            disabled={(isBusy && sending !== 'pr') || !order.title.trim()}
            onClick={() => void run('pr', create, UNCREATED)}
          >
            Create PR
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-4">
        <GitDialogNotice text={notice} />
        <p className="text-sm text-muted-foreground">
          <span className="font-medium text-foreground">{order.headBranch || '—'}</span>
          {` · ${countText(order.changedFilesCount, 'file')} changed`}
          {draft && ` · ${countText(draft.commitsAhead, 'commit')} ahead`}
          {order.headCommitSha && ` · ${order.headCommitSha.slice(0, 7)}`}
          {draft?.isByAI && ' · AI drafted'}
        </p>
        {isDrafting ? (
          <LoadingNote className="py-10">Drafting pull request…</LoadingNote>
        ) : (
          <>
            <Field label="Title">
              <Input
                // oxlint-disable-next-line jsx-a11y/no-autofocus -- the fields come when the draft is there
                autoFocus
                disabled={isBusy}
                value={order.title}
                onChange={({ target }) => setTyped({ ...typed, title: target.value })}
              />
            </Field>
            <Field label="Description">
              <TextArea
                rows={10}
                disabled={isBusy}
                value={order.body}
                onChange={({ target }) => setTyped({ ...typed, body: target.value })}
                className="min-h-52 font-mono text-sm"
              />
            </Field>
            <Button
              className="self-start"
              icon={<GitBranchPlus />}
              disabled={isBusy}
              onClick={() => onCreateAgentOnWorktree(sessionId)}
            >
              New agent on this worktree
            </Button>
          </>
        )}
      </div>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title="Discard session"
        description="Discard this session branch? Changes will not be merged to main."
        confirmLabel="Discard"
        danger
        onConfirm={() => void run('discard', discard, 'Failed to discard session')}
      />
    </Dialog>
  )
}
