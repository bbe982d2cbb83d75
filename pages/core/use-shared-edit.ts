import { useLayoutEffect, useMemo, useState } from 'react'
import { deepEqual } from './deep-equal'
import { useCachedMutation } from './query/use-cached-mutation'
import { editFrom, isChangedElsewhere, isSame, joinChoice, type MemberEdit } from './shared-edit'

/** By the names of the members, and only of what was edited. */
export type Edits<Value extends object> = ReadonlyMap<keyof Value & string, MemberEdit<Value[keyof Value]>>

/** Edits with what changes them, as `useState` answers both. */
export type EditsState<Value extends object> = readonly [
  Edits<Value>,
  (change: (edits: Edits<Value>) => Edits<Value>) => void,
]

/** A member that somebody else has changed too, and on which the user decides. */
export interface EditConflict<Name extends string = string, Member = unknown> {
  readonly name: Name
  readonly mine: Member
  readonly theirs: Member
  readonly onKeepMine: () => void
  readonly onTakeTheirs: () => void
}

/** A record of files may have one that is called "constructor". */
const memberOf = <Value extends object>(value: Value, name: keyof Value) =>
  (Object.hasOwn(value, name) ? value[name] : undefined) as Value[keyof Value]

/** Whether the record has, or may have, something else than what was typed. */
const isUnsaved = <Member>({ mine, madeFrom }: MemberEdit<Member>, saved: Member): boolean =>
  [saved, ...madeFrom.slice(1)].some((known) => !isSame(known, mine))

const typedIn = <Value extends object>(
  edits: readonly (readonly [keyof Value, MemberEdit<Value[keyof Value]>])[],
): Partial<Value> => Object.fromEntries(edits.map(([name, { mine }]) => [name, mine])) as Partial<Value>

/**
 * One's own changes of a record that others edit too. What nobody edits here follows `saved`. Edits that outlast their
 * form lie in a state of its owner's.
 */
export function useOwnEdits<Value extends object>(saved: Value, kept?: EditsState<Value>) {
  type Name = keyof Value & string
  type Member = Value[keyof Value]
  type Edit = MemberEdit<Member>
  const own = useState<Edits<Value>>(() => new Map())
  const [edits, setEdits] = kept ?? own
  /** A save has come upon conflicts: nothing is saved before the user has decided. */
  const [asksToDecide, setAsksToDecide] = useState(false)
  const unsaved = [...edits].filter(([name, edit]) => isUnsaved(edit, memberOf(saved, name)))

  /** Nothing in place of an edit forgets it. */
  const setEdit = (name: Name, next: (edit: Edit | undefined) => Edit | undefined) =>
    setEdits((edits) => {
      const changed = new Map(edits)
      const edit = next(edits.get(name))
      if (edit) changed.set(name, edit)
      else changed.delete(name)
      return changed
    })

  // The record has come to what was typed: from then on it shows what others make of it. One that isn't read yet has
  // nothing of anything, which is no sign that a deletion has arrived.
  const arrived = [...edits].find(([name, edit]) => {
    const now = memberOf(saved, name)
    return now !== undefined && deepEqual(now, edit.mine) && !isUnsaved(edit, now)
  })?.[0]
  useLayoutEffect(() => {
    if (arrived !== undefined) setEdit(arrived, () => undefined)
  })

  return {
    value: { ...saved, ...typedIn<Value>([...edits]) },
    unsavedNames: unsaved.map(([name]) => name),
    hasChanges: unsaved.length > 0,
    change: (changes: Partial<Value>) => {
      for (const [name, mine] of Object.entries(changes) as [Name, Member][]) {
        const now = memberOf(saved, name)
        setEdit(name, (edit) => editFrom(edit && isUnsaved(edit, now) ? edit.madeFrom : [now], mine))
      }
    },
    /**
     * Right before a save: puts one's own changes on what others have made of the record, and answers these alone, too.
     * Nothing where the user has to decide on conflicts first.
     */
    join: async (reading: Value | Promise<Value>) => {
      for (const [name, { mine }] of unsaved)
        setEdit(name, (edit) =>
          edit?.madeFrom.every((known) => !deepEqual(known, mine))
            ? { ...edit, madeFrom: [...edit.madeFrom, mine] }
            : edit,
        )
      const latest: Value = await reading
      const isInConflict = unsaved.some(([name, edit]) => isChangedElsewhere(edit, memberOf(latest, name)))
      setAsksToDecide(isInConflict)
      if (isInConflict) return undefined
      const changes = typedIn<Value>(
        unsaved.filter(([name, { mine }]) => !isSame(mine, memberOf(latest, name))),
      )
      return { value: { ...latest, ...changes }, changes }
    },
    /** The record has what was joined. What was typed since is still to be saved, on top of that. */
    settle: () => {
      for (const [name, { mine: saved }] of unsaved)
        setEdit(name, (edit) =>
          edit && !deepEqual(edit.mine, saved) ? { mine: edit.mine, madeFrom: [saved] } : undefined,
        )
    },
    conflicts: (asksToDecide ? unsaved : []).flatMap(([name, edit]): EditConflict<Name, Member>[] => {
      const { mine } = edit
      const theirs = memberOf(saved, name)
      if (!isChangedElsewhere(edit, theirs)) return []
      const onKeepMine = () => setEdit(name, () => ({ mine, madeFrom: [theirs] }))
      return [{ name, mine, theirs, onKeepMine, onTakeTheirs: () => setEdit(name, () => undefined) }]
    }),
  }
}

interface SharedEditOptions<Value extends object> {
  /** What is known of the record now. */
  saved: Value
  /** Reads the record again, right before a save, and has `saved` show it. */
  read: () => Promise<Value>
  /** Gets what others have made of the record with one's own changes on top, and these changes alone. */
  write: (value: Value, changes: Partial<Value>) => Promise<unknown>
  kept?: EditsState<Value>
}

/** For a form that saves a record which others edit too. */
export function useSharedEdit<Value extends object>({ saved, read, write, kept }: SharedEditOptions<Value>) {
  /** The last save, and the record that it was made on, which may go on to show for a while. */
  const [written, setWritten] = useState<Record<'value' | 'before', Value>>()
  const withWritten = (record: Value) =>
    written && deepEqual(record, written.before) ? written.value : record
  if (written && !deepEqual(saved, written.before)) setWritten(undefined)
  const { join, settle, ...edit } = useOwnEdits(withWritten(saved), kept)
  return {
    ...edit,
    /** Answers whether all is saved. If not, the user has to decide on the conflicts first. */
    save: async (): Promise<boolean> => {
      if (!edit.hasChanges) return true
      const reading = read()
      const joined = await join(reading.then(withWritten))
      if (!joined) return false
      if (Object.keys(joined.changes).length > 0) await write(joined.value, joined.changes)
      setWritten({ value: joined.value, before: await reading })
      settle()
      return true
    },
  }
}

interface SharedFormOptions<Value extends object> extends SharedEditOptions<Value> {
  onSaved?: () => void
  /** What to say of a failure that doesn't explain itself. */
  unexplained: string
  onFailure?: (failure: unknown) => void
}

/** The same in a dialog of its own, which closes once all is saved and says what went wrong. */
export function useSharedForm<Value extends object>({
  onSaved,
  unexplained,
  onFailure,
  ...options
}: SharedFormOptions<Value>) {
  const edit = useSharedEdit(options)
  const { isPending, failure, mutate } = useCachedMutation({
    async mutationFn() {
      if (await edit.save()) onSaved?.()
    },
    unexplained,
    ...(onFailure && { onError: onFailure }),
  })
  return { ...edit, isBusy: isPending, error: failure, submit: mutate }
}

const NONE: readonly string[] = []

/** A choice among ids that others change too. It shows theirs, with one's own changes on top. */
export function useSharedChoice(saved = NONE) {
  const [{ base, mine }, setChoice] = useState({ base: NONE, mine: NONE })
  const chosen = useMemo(() => joinChoice(base, mine, saved), [base, mine, saved])
  return {
    chosen,
    toggle: (id: string) =>
      setChoice({
        base: saved,
        mine: chosen.includes(id) ? chosen.filter((one) => one !== id) : [...chosen, id],
      }),
    /** Forgets the changes, for one that begins with some more than are saved. */
    reset: (added: readonly string[] = NONE) => setChoice({ base: NONE, mine: added }),
    /** The same on what others have made of it since. */
    onTopOf: (latest: readonly string[]) => joinChoice(base, mine, latest),
  }
}
