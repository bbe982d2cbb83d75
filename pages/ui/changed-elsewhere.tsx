import type { ReactNode } from 'react'
import type { EditConflict } from '@/core/use-shared-edit'
import { Button } from './button'
import { cn } from './cn'

interface ChangedElsewhereQuestionProps {
  /** What it is that both have changed, as in "the description". */
  what: string
  onKeepMine: () => void
  onTakeTheirs: () => void
  /** Shows both. */
  children: ReactNode
  className?: string | undefined
}

interface ChangedElsewhereNoteProps extends Omit<ChangedElsewhereQuestionProps, 'children'> {
  /** As text; null where one of the two has removed it. */
  mine: string | null
  theirs: string | null
}

const Version = ({ title, text }: { title: string; text: string | null }) => (
  <figure className="min-w-0">
    <figcaption className="mb-1 text-sm text-muted-foreground">{title}</figcaption>
    <pre
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- what scrolls must be reached by the keyboard
      tabIndex={0}
      aria-label={title}
      className="max-h-48 min-h-8 overflow-auto rounded-md border bg-background px-2 py-1.5 font-mono text-sm whitespace-pre-wrap wrap-anywhere"
    >
      {text ?? <span className="text-muted-foreground">Deleted</span>}
    </pre>
  </figure>
)

/** Texts under their titles, beside each other where there is room. */
export const Versions = ({ of }: { of: readonly { title: string; text: string | null }[] }) => (
  <div className="@container">
    <div className="grid gap-3 @md:grid-cols-2">
      {of.map((version) => (
        <Version key={version.title} {...version} />
      ))}
    </div>
  </div>
)

const bringIntoSight = (question: HTMLElement | null) => question?.scrollIntoView({ block: 'nearest' })

/** Two people have changed the same. Nothing is replaced before the user has seen both, and decides. */
export const ChangedElsewhereQuestion = ({
  what,
  onKeepMine,
  onTakeTheirs,
  children,
  className,
}: ChangedElsewhereQuestionProps) => (
  <section
    ref={bringIntoSight}
    role="alert"
    className={cn('flex flex-col gap-3 rounded-lg border bg-warning/10 p-3', className)}
  >
    <p>Somebody else has changed {what} since you began. Yours isn’t saved yet.</p>
    {children}
    <div className="flex flex-wrap gap-2">
      <Button variant="primary" onClick={onKeepMine}>
        Keep mine
      </Button>
      <Button onClick={onTakeTheirs}>Take theirs</Button>
    </div>
  </section>
)

/** For texts that fit on a note. */
export const ChangedElsewhereNote = ({ mine, theirs, ...question }: ChangedElsewhereNoteProps) => (
  <ChangedElsewhereQuestion {...question}>
    <Versions
      of={[
        { title: 'Yours', text: mine },
        { title: 'Saved by somebody else', text: theirs },
      ]}
    />
  </ChangedElsewhereQuestion>
)

interface ChangedElsewhereNotesProps<Name extends string> {
  conflicts: readonly EditConflict<Name>[]
  /** What each member is, as in "the description". */
  names: Readonly<Record<Name, string>>
  /** How a member reads that isn't text. */
  textOf?: (name: Name, value: unknown) => string
}

/** For a form whose record others have changed too. */
export const ChangedElsewhereNotes = <Name extends string>({
  conflicts,
  names,
  textOf = (_name, value) => (typeof value === 'string' ? value : JSON.stringify(value)),
}: ChangedElsewhereNotesProps<Name>) =>
  conflicts.map(({ name, mine, theirs, ...decisions }) => (
    <ChangedElsewhereNote
      key={name}
      {...decisions}
      what={names[name]}
      mine={textOf(name, mine)}
      theirs={textOf(name, theirs)}
    />
  ))
