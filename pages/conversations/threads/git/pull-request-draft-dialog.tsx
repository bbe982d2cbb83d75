import { countText } from '@/core/count-text'
import { GitBranchPlus } from 'lucide-react'
import { useEffect, useState } from 'react'
import { projectsApi } from '@/core/endpoints/projects'
import { messageOf } from '@/core/message-of'
import type { GitSession } from '@/core/records'
import { Button } from '@/ui/button'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { Input, TextArea } from '@/ui/input'
import { Spinner } from '@/ui/spinner'
import { useMergePanelStore } from '@/chat/place/merge-panel'
import { GitDialogNotice } from './git-dialog-notice'
import type { GitSessionTarget } from './git-session-target'
import {
  createPullRequest,
  describePrError,
  draftPullRequest,
  type PullRequestDraft,
} from './pull-request-draft'

interface PullRequestDraftDialogProps {
  target: GitSessionTarget
  onClose: () => void
  /** The session is gone. */
  onDiscarded: () => void
  onPrCreated: () => void
  onCreateAgentOnWorktree: (sessionId: string) => void
}

/** Stands as long as it is open: the next one drafts anew. */
export function PullRequestDraftDialog({
  target,
  onClose,
  onDiscarded,
  onPrCreated,
  onCreateAgentOnWorktree,
}: PullRequestDraftDialogProps) {
  const { projectId, sessionId, defaultBranch } = target
  const [session, setSession] = useState<GitSession | null>(null)
  const [draft, setDraft] = useState<PullRequestDraft | null>(null)
  const [title, setTitle] = useState('')
  const [body, setBody] = useState('')
  const [phase, setPhase] = useState<'draft' | 'pr' | 'discard' | null>('draft')
  const [notice, setNotice] = useState<string | null>(null)
  const [isAsking, setIsAsking] = useState(false)
  const isBusy = phase !== null
  /** Until the answer is there the dialog stays, so that none is missed. */
  const isSending = phase === 'pr' || phase === 'discard'

  const [opened] = useState(target)
  useEffect(() => {
    let isCurrent = true
    const begin = async () => {
      try {
        const session = await projectsApi.getGitSession(opened.projectId, opened.sessionId)
        if (!isCurrent) return
        setSession(session)
        const draft = await draftPullRequest(opened, session)
        if (!isCurrent) return
        setDraft(draft)
        setTitle(draft.title)
        setBody(draft.body)
        setNotice(draft.warning)
      } catch (error) {
        if (isCurrent) setNotice(describePrError(messageOf(error, 'Failed to draft pull request')))
      }
      if (isCurrent) setPhase(null)
    }
    void begin()
    return () => {
      isCurrent = false
    }
  }, [opened])

  const create = async () => {
    setPhase('pr')
    setNotice(null)
    try {
      await createPullRequest(target, {
        commitsAhead: 0,
        changedFilesCount: session?.changed_files_count ?? 0,
        headBranch: session?.branch_name ?? '',
        headCommitSha: session?.head_commit_sha ?? '',
        isByAI: false,
        warning: null,
        ...draft,
        title,
        body,
      })
      onPrCreated()
      onClose()
      useMergePanelStore.getState().openPrPanel(projectId, sessionId)
    } catch (error) {
      setNotice(describePrError(messageOf(error, 'Failed to create pull request')))
      setPhase(null)
    }
  }
  const discard = async () => {
    setIsAsking(false)
    setPhase('discard')
    setNotice(null)
    try {
      await projectsApi.discardSession(projectId, sessionId)
      onDiscarded()
      onClose()
    } catch (error) {
      setNotice(messageOf(error, 'Failed to discard session'))
      setPhase(null)
    }
  }

  const sha = draft?.headCommitSha || session?.head_commit_sha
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
            busy={phase === 'discard'}
            disabled={isBusy && phase !== 'discard'}
            onClick={() => setIsAsking(true)}
          >
            Discard session
          </Button>
          <Button disabled={isSending} onClick={onClose}>
            Cancel
          </Button>
          <Button
            variant="primary"
            busy={phase === 'pr'}
            disabled={(isBusy && phase !== 'pr') || !title.trim()}
            onClick={() => void create()}
          >
            Create PR
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-4">
        <GitDialogNotice text={notice} />
        <p className="text-sm text-muted-foreground">
          <span className="font-medium text-foreground">
            {draft?.headBranch || session?.branch_name || '—'}
          </span>
          {` · ${countText(draft?.changedFilesCount ?? session?.changed_files_count ?? 0, 'file')} changed`}
          {draft && ` · ${countText(draft.commitsAhead, 'commit')} ahead`}
          {sha && ` · ${sha.slice(0, 7)}`}
          {draft?.isByAI && ' · AI drafted'}
        </p>
        {phase === 'draft' ? (
          <p className="flex items-center gap-2 py-10 text-muted-foreground">
            <Spinner /> Drafting pull request…
          </p>
        ) : (
          <>
            <Field label="Title">
              <Input
                // oxlint-disable-next-line jsx-a11y/no-autofocus -- the fields come when the draft is there
                autoFocus
                disabled={isBusy}
                value={title}
                onChange={({ target }) => setTitle(target.value)}
              />
            </Field>
            <Field label="Description">
              <TextArea
                rows={10}
                disabled={isBusy}
                value={body}
                onChange={({ target }) => setBody(target.value)}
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
        onConfirm={() => void discard()}
      />
    </Dialog>
  )
}
