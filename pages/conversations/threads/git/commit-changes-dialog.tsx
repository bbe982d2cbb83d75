/*
 * Lets the user look over the uncommitted files, revert single ones, and write or generate a
 * message before committing. The files are loaded for the target the dialog was opened with; a
 * revert loads them again and passes the new count to `git`. Generating and reverting share one
 * `useWork`, and each is disabled while the other runs. Submitting, its busy state and its failure
 * belong to `commits`, which receives the trimmed message.
 */
import { Sparkles, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { useAsyncValue } from '@/core/use-async-value'
import { GitChangeBadge } from '@/projects/git-change-badge'
import type { GitChange } from '@/projects/git-changes'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { FormDialog } from '@/ui/form-dialog'
import { IconButton } from '@/ui/icon-button'
import { TextArea } from '@/ui/input'
import { Spinner } from '@/ui/spinner'
import { DEFAULT_COMMIT_MESSAGE } from '@/projects/pull-requests/pull-requests'
import { FailureNote, LoadingNote } from '@/ui/states'
import { useWork } from '@/ui/use-work'
import { canRevert, draftCommitMessage, loadChangedFiles, revertFile } from './changed-files'
import { GitDialogNotice } from './git-dialog-notice'
import type { GitSessionTarget } from './git-session-target'
import type { CommitMode, Commits } from './use-commits'
import type { GitSessionOfThread } from './use-git-session'

interface CommitChangesDialogProps {
  target: GitSessionTarget
  mode: CommitMode
  git: GitSessionOfThread
  commits: Commits
}

/**
 * The keys are the values of `CommitMode`, so the mode picks its texts directly. Nothing else in
 * this dialog depends on the mode.
 */
const TEXTS = {
  commit: {
    title: 'Commit changes',
    description: 'Confirm the commit message for your uncommitted changes.',
    confirm: 'Commit',
  },
  commitAndPush: {
    title: 'Commit & push',
    description: 'Confirm the commit message, then push the branch.',
    confirm: 'Commit & push',
  },
}

/** Stands as long as it is open: the next one begins anew. */
export function CommitChangesDialog({ target, mode, git, commits }: CommitChangesDialogProps) {
  const { dirtyCount, noteDirtyFiles } = git
  const { isBusy: isSubmitting, setMode } = commits
  const branchName = git.session?.branch_name ?? ''
  const texts = TEXTS[mode]
  const [message, setMessage] = useState(DEFAULT_COMMIT_MESSAGE)
  const [isByAI, setIsByAI] = useState(false)
  // The failure of the work doubles as the notice above the fields. A failed revert, a remark
  // about the draft and the demand for a message thus take each other's place instead of piling
  // up.
  const { running, failure: notice, setFailure: setNotice, run } = useWork()
  // Keeps the target of the first render, so `useAsyncValue` gets the same object even when the
  // parent passes a new one later.
  const [opened] = useState(target)
  const listed = useAsyncValue(opened, loadChangedFiles, 'Failed to load changed files')
  /** After something was reverted. */
  const [left, setLeft] = useState<readonly GitChange[]>()
  // The list from after a revert wins over the first one. An empty array isn't nullish, so
  // reverting the last file shows an empty list and doesn't bring the old rows back.
  const files = left ?? listed.value
  const isBusy = isSubmitting || running !== undefined
  // Until a list is there, the count known from the session's status stands in. With a list, its
  // length counts, even when it is 0.
  const count = files?.length ?? dirtyCount

  // The draft is awaited before any state is set, so a failure leaves the message in the field as
  // it was. A success replaces it, and a draft without a notice clears the one on show.
  const generate = async () => {
    const draft = await draftCommitMessage(target, { branchName, dirtyCount })
    setMessage(draft.message)
    setIsByAI(draft.isByAI)
    setNotice(draft.notice ?? undefined)
  }
  // Reads the changes again instead of dropping the row, so the list shows what the worktree holds
  // after the revert. The count goes to `git` as well, because the status bar takes its count from
  // there.
  const revert = async (path: string) => {
    await revertFile(target, path)
    const left = await loadChangedFiles(target)
    setLeft(left)
    noteDirtyFiles(left.length)
  }
  // Checks the message itself although the submit button is disabled for a blank one: the key
  // shortcut in the text area comes here directly. Text of spaces alone trims to nothing, sets the
  // notice and commits nothing.
  const confirm = () => {
    const text = message.trim()
    setNotice(text ? undefined : 'Enter a commit message')
    if (text) void commits.confirm(text)
  }
  return (
    <FormDialog
      title={texts.title}
      description={texts.description}
      submitLabel={texts.confirm}
      isBusy={isSubmitting}
      canSubmit={!running && message.trim() !== ''}
      error={commits.failure}
      onSubmit={confirm}
      onClose={() => setMode(null)}
    >
      <GitDialogNotice text={notice} />
      <p className="text-sm text-muted-foreground">
        <span className="font-medium text-foreground">{branchName || 'Session branch'}</span>
        {` · ${count} uncommitted file${count === 1 ? '' : 's'}`}
        {isByAI && ' · AI drafted'}
      </p>
      <section aria-label="Changed files" className="flex flex-col gap-1.5">
        <h3 className="text-sm font-medium">Changed files</h3>
        <div className="max-h-48 overflow-y-auto rounded-lg border border-border">
          {listed.error && <FailureNote className="rounded-none text-sm">{listed.error}</FailureNote>}
          {!listed.error && !files && (
            // As high as the rows that are on their way: the buttons below stay where they are.
            <div style={{ minHeight: `calc(var(--spacing) * ${8 * dirtyCount})` }}>
              <LoadingNote className="px-3 py-2 text-sm">Loading changes…</LoadingNote>
            </div>
          )}
          {files?.length === 0 && (
            <p className="px-3 py-2 text-sm text-muted-foreground">
              {dirtyCount > 0
                ? 'No file has changed. A merge may still wait for its commit.'
                : 'No uncommitted changes.'}
            </p>
          )}
          {files?.map(({ path, status }) => (
            <div key={path} className="flex h-8 items-center gap-2 px-2 hover:bg-hover">
              <GitChangeBadge status={status} />
              <span title={path} className="min-w-0 flex-1 truncate font-mono text-sm">
                {path}
              </span>
              {canRevert(target) && (
                <IconButton
                  size="sm"
                  label={`Revert ${path}`}
                  disabled={isBusy}
                  onClick={() => void run(`revert ${path}`, () => revert(path), `Failed to revert ${path}`)}
                >
                  {running === `revert ${path}` ? <Spinner /> : <Undo2 />}
                </IconButton>
              )}
            </div>
          ))}
        </div>
      </section>
      <Field
        label="Commit message"
        aside={
          <Button
            size="sm"
            variant="ghost"
            title="Generate commit message from changes"
            icon={<Sparkles />}
            busy={running === 'generate'}
            disabled={isBusy && running !== 'generate'}
            onClick={() => void run('generate', generate, 'Failed to generate message')}
          >
            Generate
          </Button>
        }
      >
        <TextArea
          // oxlint-disable-next-line jsx-a11y/no-autofocus -- writing it is what the dialog is for
          autoFocus
          rows={4}
          placeholder={DEFAULT_COMMIT_MESSAGE}
          disabled={isBusy}
          value={message}
          // Whoever writes a message of their own writes it in place of the one that is proposed.
          onFocus={({ target }) => message === DEFAULT_COMMIT_MESSAGE && target.select()}
          onChange={({ target }) => {
            // An edit by hand ends the "AI drafted" mark, even if only one letter of the draft was
            // changed.
            setMessage(target.value)
            setIsByAI(false)
          }}
          onKeyDown={(event) => {
            // Enter alone stays a line break in the message; with Ctrl or Cmd it submits. The busy
            // check keeps the shortcut from starting a commit during a revert, a draft or another
            // submission.
            if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey) || isBusy) return
            event.preventDefault()
            confirm()
          }}
          className="min-h-24"
        />
      </Field>
    </FormDialog>
  )
}
