import { Save } from 'lucide-react'
import { useEffect, useState } from 'react'
import { MarkdownContent } from '@/chat/markup/markdown-content'
import { useEditSaver } from '@/core/use-edit-saver'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Skeleton } from '@/ui/skeleton'
import { FailureNote } from '@/ui/states'
import { CodeDiffViewer } from '../editor/code-diff-viewer'
import { type RenderMode, RenderModeToggle } from '../render-mode-toggle'
import { unsavedInstructions, useProjectInstructions } from './use-project-instructions'

const INSTRUCTIONS_MAX_LENGTH = 10_000

const INSTRUCTIONS_PLACEHOLDER = `What every agent in this project should know. Markdown works.

- Reports go in reports/, one file per week.
- Status updates are three bullets: Done, Next, Blocked.`

const REPLACES = 'Saving replaces a newer version.'

export function ProjectInstructionsPanel({ projectId }: { projectId: string }) {
  const { data: stored, error, save } = useProjectInstructions(projectId)
  const saver = useEditSaver(`project-instructions:${projectId}`, {
    save,
    unexplained: 'Failed to save instructions',
    forgetsRefused: true,
  })
  const { isSaving } = saver
  const failure = isSaving ? undefined : saver.failure
  const [draft, setDraft] = useState('')
  const [known, setKnown] = useState<string>()
  const [mode, setMode] = useState<RenderMode>('raw')
  /** While it is being saved. */
  const [sent, setSent] = useState<string>()
  /** Somebody else has changed the text since the user began to. */
  const [isOutdated, setOutdated] = useState(false)
  if (failure && sent !== undefined) setSent(undefined)

  if (stored !== undefined && stored !== known) {
    const written = draft.trim()
    setKnown(stored)
    setSent(undefined)
    if (known === undefined) setDraft(unsavedInstructions.get(projectId) ?? stored)
    else if (written === (sent ?? known) && written !== stored) setDraft(stored)
    else setOutdated(sent === undefined && written !== stored)
  }
  useEffect(() => {
    if (known === undefined) return
    if (draft.trim() === known) unsavedInstructions.delete(projectId)
    else unsavedInstructions.set(projectId, draft)
  }, [projectId, draft, known])

  if (stored === undefined)
    return error ? (
      <FailureNote className="m-4">{error.message}</FailureNote>
    ) : (
      <div aria-busy className="flex flex-col gap-3 p-4">
        <Skeleton className="h-4 w-3/5" />
        <Skeleton className="h-4 w-2/5" />
      </div>
    )

  const isDirty = draft.trim() !== stored
  const isTooLong = draft.length > INSTRUCTIONS_MAX_LENGTH
  const notice = failure ?? (isOutdated && isDirty ? REPLACES : undefined)
  const submit = (written: string) => {
    const text = written.trim()
    if (text === stored || written.length > INSTRUCTIONS_MAX_LENGTH || isSaving) return
    setSent(text)
    saver.edit(text)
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
            disabled={!isSaving && (!isDirty || isTooLong)}
            onClick={() => submit(draft)}
          >
            Save
          </Button>
        )}
      </header>
      {mode === 'raw' ? (
        <CodeDiffViewer
          content={draft}
          language="markdown"
          wordWrap="on"
          versionKey={projectId}
          placeholder={INSTRUCTIONS_PLACEHOLDER}
          label="Project instructions"
          onChange={(typed) => {
            setDraft(typed)
            if (failure) saver.discard()
          }}
          onSave={submit}
        />
      ) : (
        <div className="min-h-0 flex-1 overflow-y-auto px-6 py-4">
          {draft.trim() ? (
            <MarkdownContent artifactsEnabled={false} projectId={projectId}>
              {draft}
            </MarkdownContent>
          ) : (
            <p className="text-muted-foreground">No instructions yet.</p>
          )}
        </div>
      )}
    </section>
  )
}
