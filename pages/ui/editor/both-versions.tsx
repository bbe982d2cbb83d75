import { ChangedElsewhereQuestion } from '../changed-elsewhere'
import { ConflictDiffEditor } from './conflict-diff-editor'

interface BothVersionsProps {
  what: string
  path: string
  /** Null where one of the two has deleted it. */
  mine: string | null
  theirs: string | null
  onKeepMine: () => void
  onTakeTheirs: () => void
}

/** A text that somebody else has changed too, above its editor: whoever wants both puts them together there. */
export function BothVersions({ path, mine, theirs, ...question }: BothVersionsProps) {
  const original = theirs === null ? 'Deleted by somebody else' : 'Saved by somebody else'
  const modified = mine === null ? 'Deleted by you' : 'Yours'
  return (
    <ChangedElsewhereQuestion
      {...question}
      className="h-1/2 min-h-60 shrink-0 rounded-none border-0 border-b"
    >
      <div className="flex min-h-0 flex-1 flex-col rounded-md border bg-background">
        <p className="grid grid-cols-2 gap-2 border-b px-3 py-1.5 text-sm text-muted-foreground">
          <span>{original}</span>
          <span>{modified}</span>
        </p>
        <ConflictDiffEditor
          path={path}
          labels={{ original: `${original}: ${path}`, modified: `${modified}: ${path}` }}
          projectText={theirs ?? ''}
          merged={mine ?? ''}
          readOnly
          onChange={() => {}}
        />
      </div>
    </ChangedElsewhereQuestion>
  )
}
