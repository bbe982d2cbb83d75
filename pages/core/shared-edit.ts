/**
 * Saving what several people edit. Whoever edits keeps what it was made from, so that a save writes one's own changes
 * and nothing else, also where the service knows no versions.
 */
import { deepEqual } from './deep-equal'

/** Others have changed the same since it was read. Nothing was saved: the user sees both, and decides. */
export class ChangedElsewhere extends Error {
  override readonly name = 'ChangedElsewhere'

  /** The members that both have changed, each in another way; none of what is one text. */
  constructor(readonly members: readonly string[] = []) {
    super('Somebody else has changed this since you began.')
  }
}

/** The same for a name. Its field goes on with the one that it has now: whoever saves again has seen it. */
export class NamedElsewhere extends Error {
  override readonly name = 'NamedElsewhere'

  constructor(readonly latest: string) {
    super(`It has been named “${latest}” meanwhile. Press Enter to replace that.`)
  }
}

/** What somebody makes of a text, or of another member of a record. */
export interface MemberEdit<Member> {
  readonly mine: Member
  /** What was there as the edit began, and what saves may have left there since, though their answers got lost. */
  readonly madeFrom: readonly Member[]
}

/** None for whoever has taken back what was typed: nothing is changed then, whatever others have made of it. */
export const editFrom = <Member>(madeFrom: readonly Member[], mine: Member): MemberEdit<Member> | undefined =>
  madeFrom.every((known) => deepEqual(known, mine)) ? undefined : { mine, madeFrom }

/** Texts are kept without the space around them. */
export const isSame = (one: unknown, other: unknown): boolean =>
  typeof one === 'string' && typeof other === 'string' ? one.trim() === other.trim() : deepEqual(one, other)

/** Whether somebody else has changed it too, into something else than it is here. */
export const isChangedElsewhere = <Member>({ mine, madeFrom }: MemberEdit<Member>, latest: Member): boolean =>
  ![mine, ...madeFrom].some((known) => isSame(known, latest))

/** Right before a name is given. Throws `NamedElsewhere`. */
export function checkName(name: MemberEdit<string>, latest: string): void {
  if (isChangedElsewhere(name, latest)) throw new NamedElsewhere(latest)
}

/**
 * What others have made of it, with one's own changes on top, member by member: the parts of a flow. A member that is
 * gone was removed. Throws `ChangedElsewhere`.
 */
export function joinChanges<Value extends object>(base: Value, mine: Value, theirs: Value): Value {
  const joined = { ...theirs }
  const conflicts: string[] = []
  for (const name of Object.keys({ ...base, ...mine }) as (keyof Value & string)[]) {
    if (deepEqual(mine[name], base[name]) || deepEqual(mine[name], theirs[name])) continue
    if (!deepEqual(theirs[name], base[name])) conflicts.push(name)
    else if (name in mine) joined[name] = mine[name]
    else delete joined[name]
  }
  if (conflicts.length > 0) throw new ChangedElsewhere(conflicts)
  return joined
}

/** The same for a choice among ids, where nobody can be in another's way: who was added, and who was removed. */
export function joinChoice(
  base: readonly string[],
  mine: readonly string[],
  theirs: readonly string[],
): string[] {
  const [before, own, latest] = [new Set(base), new Set(mine), new Set(theirs)]
  const added = mine.filter((id) => !before.has(id) && !latest.has(id))
  return [...theirs.filter((id) => own.has(id) || !before.has(id)), ...added]
}
