import { useMemo, useRef, useState } from 'react'
import { deepEqual } from './deep-equal'
import { messageOf } from './message-of'
import { ChangedElsewhere, joinChanges, joinChoice } from './shared-edit'

interface SharedEditOptions<Value extends object> {
  /** What is known of the record now. What nobody edits here follows it. */
  saved: Value
  /** Reads the record again, right before a save, and has `saved` show it. */
  read: () => Promise<Value>
  /**
   * Gets what others have made of the record with one's own changes on top, and these changes alone. `saved` has them
   * when it resolves.
   */
  write: (value: Value, changes: Partial<Value>) => Promise<unknown>
}

/** A member that somebody else has changed too, and on which the user decides. */
export interface EditConflict<Name extends string = string> {
  readonly name: Name
  readonly mine: unknown
  readonly theirs: unknown
  readonly onKeepMine: () => void
  readonly onTakeTheirs: () => void
}

/** Texts are kept without the space around them. */
const isSame = (one: unknown, other: unknown): boolean =>
  typeof one === 'string' && typeof other === 'string' ? one.trim() === other.trim() : deepEqual(one, other)

const pick = <Value extends object>(value: Partial<Value>, names: readonly (keyof Value)[]): Partial<Value> =>
  Object.fromEntries(names.map((name) => [name, value[name]])) as Partial<Value>

/** For a form that saves a record which others edit too. */
export function useSharedEdit<Value extends object>({ saved, read, write }: SharedEditOptions<Value>) {
  type Name = keyof Value & string
  const namesOf = (value: Partial<Value>) => Object.keys(value) as Name[]
  /** Only of what was edited. */
  const [{ base, mine }, setEdits] = useState<Record<'base' | 'mine', Partial<Value>>>({ base: {}, mine: {} })
  const [{ theirs, undecided }, setConflict] = useState<{ theirs?: Value; undecided: readonly Name[] }>({
    undecided: [],
  })
  /** What a save may have left in the record, though its answer got lost: nobody else has written that. */
  const sent = useRef<Partial<Value>>({})
  const keep = (names: readonly Name[]) => setEdits({ base: pick(base, names), mine: pick(mine, names) })
  const edited = namesOf(mine)
  const open = edited.filter((name) => isSame(base[name], saved[name]) || !isSame(mine[name], saved[name]))
  // The record has come to what was typed.
  if (open.length < edited.length) keep(open)
  const changed = open.filter((name) => !isSame(mine[name], base[name]))

  const decide = (name: Name, isMineKept: boolean) => {
    setConflict({ ...(theirs && { theirs }), undecided: undecided.filter((one) => one !== name) })
    if (isMineKept) setEdits({ base: { ...base, [name]: theirs![name] }, mine })
    else keep(edited.filter((one) => one !== name))
  }
  return {
    value: { ...saved, ...mine },
    hasChanges: changed.length > 0,
    change: (changes: Partial<Value>) =>
      setEdits((edits) => ({
        base: { ...pick(saved, namesOf(changes)), ...edits.base },
        mine: { ...edits.mine, ...changes },
      })),
    /** Answers whether all is saved. If not, the user has to decide on the conflicts first. */
    save: async (): Promise<boolean> => {
      if (changed.length === 0) return true
      const latest = await read()
      const own = changed.filter((name) => !isSame(mine[name], latest[name]))
      if (own.length === 0) return true
      let joined: Partial<Value>
      try {
        const arrived = own.filter((name) => name in sent.current && isSame(sent.current[name], latest[name]))
        joined = joinChanges({ ...pick(base, own), ...pick(latest, arrived) }, pick(mine, own), latest)
      } catch (thrown) {
        if (!(thrown instanceof ChangedElsewhere)) throw thrown
        setConflict({ theirs: latest, undecided: thrown.members as Name[] })
        return false
      }
      setConflict({ undecided: [] })
      sent.current = pick(mine, own)
      await write(joined as Value, sent.current)
      sent.current = {}
      return true
    },
    conflicts: undecided
      .filter((name) => changed.includes(name))
      .map((name): EditConflict<Name> => ({
        name,
        mine: mine[name],
        theirs: theirs![name],
        onKeepMine: () => decide(name, true),
        onTakeTheirs: () => decide(name, false),
      })),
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
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState<string>()
  const submit = async () => {
    setIsBusy(true)
    setError(undefined)
    try {
      if (await edit.save()) onSaved?.()
    } catch (failure) {
      onFailure?.(failure)
      setError(messageOf(failure, unexplained))
    }
    setIsBusy(false)
  }
  return { ...edit, isBusy, error, submit }
}

const NONE: readonly string[] = []

/** A choice among ids that others change too. It shows theirs, with one's own changes on top. */
export function useSharedChoice(saved: readonly string[]) {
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
