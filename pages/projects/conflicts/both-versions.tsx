/*
 * Shows the stored text and the user's own next to each other, as the body of a question about
 * which of them stays. The two texts and the path go to a read-only diff, while the remaining
 * props, both answers among them, pass straight to the question. Nothing is edited or saved here.
 */
import { ChangedElsewhereQuestion } from '@/ui/changed-elsewhere'
import { ConflictDiffEditor } from './conflict-diff-editor'

interface BothVersionsProps {
  what: string
  path: string
  mine: string
  /**
   * The original side of the diff, with `mine` as the modified one, in the order of the headings.
   */
  theirs: string
  onKeepMine: () => void
  onTakeTheirs: () => void
}

/** A text that somebody else has changed too, above its editor: whoever wants both puts them together there. */
export const BothVersions = ({ path, mine, theirs, ...question }: BothVersionsProps) => (
  <ChangedElsewhereQuestion {...question} className="h-1/2 min-h-60 shrink-0 rounded-none border-0 border-b">
    <div className="flex min-h-0 flex-1 flex-col rounded-md border bg-background">
      <p className="grid grid-cols-2 gap-2 border-b px-3 py-1.5 text-sm text-muted-foreground">
        <span>Saved by somebody else</span>
        <span>Yours</span>
      </p>
      <ConflictDiffEditor
        path={path}
        labels={{ original: `Saved by somebody else: ${path}`, modified: `Yours: ${path}` }}
        projectText={theirs}
        merged={mine}
        readOnly
        onChange={() => {}}
      />
    </div>
  </ChangedElsewhereQuestion>
)
