/*
 * Edits the instructions of one project, as raw text or rendered. Each edit goes both to local
 * state and to unsavedInstructions, which outlives the component and carries the draft across tab
 * switches and windows. Saving passes through the edit saver, and a save that does not succeed
 * makes the user choose between the two versions if the stored text has changed meanwhile.
 */
import { Save } from 'lucide-react'
import { useEffect, useState } from 'react'
import { MarkdownContent } from '@/chat/markup/markdown-content'
import { messageOf } from '@/core/message-of'
import { useEditSaver } from '@/core/use-edit-saver'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Skeleton } from '@/ui/skeleton'
import { FailureNote } from '@/ui/states'
import { BothVersions } from '@/ui/editor/both-versions'
import { CodeDiffViewer } from '../editor/code-diff-viewer'
import { type RenderMode, RenderModeToggle } from '../render-mode-toggle'
import { unsavedInstructions, useProjectInstructions } from './use-project-instructions'

/**
 * Counted on the untrimmed draft: 10,000 characters can be saved, 10,001 cannot.
 */
const INSTRUCTIONS_MAX_LENGTH = 10_000

const INSTRUCTIONS_PLACEHOLDER = `What every agent in this project should know. Markdown works.

- Reports go in reports/, one file per week.
- Status updates are three bullets: Done, Next, Blocked.`

const CHANGED = 'Somebody else has changed these too.'

export function ProjectInstructionsPanel({ projectId }: { projectId: string }) {
  const { data: stored, error, check, save } = useProjectInstructions(projectId)
  const { isSaving, failure, ...saver } = useEditSaver(`project-instructions:${projectId}`, {
    check,
    save,
    unexplained: 'Failed to save instructions',
    forgetsRefused: true,
  })
  /** None before the user has changed anything. */
  const [typed, setTyped] = useState(() => unsavedInstructions.get(projectId))
  // What is typed in another window goes on here.
  useEffect(
    () =>
      unsavedInstructions.subscribe(() => setTyped((known) => unsavedInstructions.get(projectId) ?? known)),
    [projectId],
  )
  const [mode, setMode] = useState<RenderMode>('raw')
  /** Whoever comes back, or comes to save, decides first between two texts. */
  const [hasToDecide, setHasToDecide] = useState(true)

  // An emptied field is a draft too: '' is kept here, and only undefined falls through to the
  // stored text.
  const draft = typed ?? stored ?? ''
  // Spaces at the ends do not count, so 'New ' over a stored 'New' is not dirty. Nothing is dirty
  // before the stored text has loaded.
  const isDirty = stored !== undefined && draft.trim() !== stored
  // It was saved or discarded, here or in another window, and others have written since.
  if (isDirty && !unsavedInstructions.has(projectId)) setTyped(undefined)
  const isChangedElsewhere = isDirty && unsavedInstructions.isChangedElsewhere(projectId, stored)
  // Runs during rendering and settles after one pass, since it clears its own condition. Once the
  // panel has been seen without a conflict, a colleague's later change brings only a notice, and
  // the choice waits until a save fails.
  if (stored !== undefined && hasToDecide && !isChangedElsewhere) setHasToDecide(false)

  // Stands below all the hooks, which must run in the same order on each render. A load error
  // takes over the panel only while there is no text to show.
  if (stored === undefined)
    return error ? (
      <FailureNote className="m-4">{messageOf(error, "Couldn't load the instructions")}</FailureNote>
    ) : (
      <div aria-busy className="flex flex-col gap-3 p-4">
        <Skeleton className="h-4 w-3/5" />
        <Skeleton className="h-4 w-2/5" />
      </div>
    )

  const isUndecided = isChangedElsewhere && hasToDecide
  const isTooLong = draft.length > INSTRUCTIONS_MAX_LENGTH
  // While the choice between versions is open the notice stays silent, as both texts are on view.
  // Otherwise a change from elsewhere goes before a failed save.
  const notice = isChangedElsewhere ? !isUndecided && CHANGED : !isSaving && failure
  const edit = (text: string) => {
    setTyped(text)
    // Text equal to the stored one needs no draft, except during a save. If 'New' is being saved
    // over 'Old' and the user types 'Old' again, that is a real edit, and dropping it would lose
    // it once 'New' is stored.
    if (text.trim() === stored && !isSaving) unsavedInstructions.delete(projectId)
    else unsavedInstructions.edit(projectId, text, stored)
    // An error about the former text no longer applies to the new one.
    if (failure) saver.discard()
  }
  const submit = async (written: string) => {
    const text = written.trim()
    // The editor's own save calls this without passing through the button, so the limits that
    // disable the button are checked here as well.
    if (text === stored || written.length > INSTRUCTIONS_MAX_LENGTH || isSaving) return
    saver.edit(text)
    if (!(await saver.flush())) setHasToDecide(true)
  }

  return (
    <section aria-label="Project instructions" className="flex min-h-0 flex-1 flex-col">
      <header className="flex flex-wrap items-center gap-x-2 gap-y-1 border-b px-4 py-2 text-sm text-muted-foreground">
        <p className="min-w-40 flex-1">Read by every agent in this project. Applies to new conversations.</p>
        {notice ? (
          <p role="alert" title={notice} className="max-w-60 min-w-38 flex-1 truncate text-danger">
            {notice}
          </p>
        ) : (
          <p className={cn('tabular-nums', isTooLong && 'text-danger')}>
            {isDirty && 'Unsaved · '}
            {draft.length.toLocaleString()} / {INSTRUCTIONS_MAX_LENGTH.toLocaleString()}
          </p>
        )}
        <RenderModeToggle mode={mode} onChange={setMode} />
        {(mode === 'raw' || isDirty) && (
          <Button
            variant="primary"
            title="Save (⌘S / Ctrl+S)"
            icon={<Save />}
            busy={isSaving}
            disabled={!isSaving && (!isDirty || isTooLong || isUndecided)}
            onClick={() => void submit(draft)}
          >
            Save
          </Button>
        )}
      </header>
      {isUndecided && (
        <BothVersions
          what="these instructions"
          path="instructions.md"
          mine={draft}
          theirs={stored}
          onKeepMine={() => {
            // Rebasing comes first: the draft then counts as written on top of their text, and the
            // save that follows is not stopped by the same difference again.
            unsavedInstructions.rebase(projectId, stored)
            void submit(draft)
          }}
          onTakeTheirs={() => edit(stored)}
        />
      )}
      {mode === 'raw' ? (
        <CodeDiffViewer
          content={draft}
          language="markdown"
          wordWrap="on"
          versionKey={projectId}
          placeholder={INSTRUCTIONS_PLACEHOLDER}
          label="Project instructions"
          onChange={edit}
          onSave={(text) => void submit(text)}
        />
      ) : (
        <div className="min-h-0 flex-1 overflow-y-auto px-6 py-4">
          {draft.trim() ? (
            <MarkdownContent artifactsEnabled={false}>{draft}</MarkdownContent>
          ) : (
            <p className="text-muted-foreground">No instructions yet.</p>
          )}
        </div>
      )}
    </section>
  )
}
