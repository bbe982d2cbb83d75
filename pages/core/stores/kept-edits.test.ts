// @vitest-environment happy-dom
import { beforeEach, expect, it } from 'vitest'
import { authState } from '../accounts/auth-state'
import { KeptEdits } from './kept-edits'

beforeEach(() => {
  localStorage.clear()
  // Texts reach localStorage only under a user's key; without one they stay in their own instance,
  // and reloaded() would find nothing.
  authState.setState({ dbUser: { id: 'ann' } as never })
})

/** As after a reload. */
const reloaded = () => new KeptEdits('note')

it('knows after a reload too whether somebody else has changed what an edit was made from', () => {
  const edits = new KeptEdits('note')
  edits.edit('a', 'mine', 'old')
  edits.edit('a', 'mine, longer', 'mine')
  // The base is still 'old', since the second edit found the key taken and ignored its 'mine'.
  // 'mine, longer ' counts as the user's own text because both sides are trimmed; 'new' is
  // neither.
  expect(['old', 'mine, longer ', 'new'].map((saved) => reloaded().isChangedElsewhere('a', saved))).toEqual([
    false,
    false,
    true,
  ])
  edits.rebase('a', 'new')
  edits.move('a', 'b')
  expect([reloaded().get('a'), reloaded().isChangedElsewhere('b', 'new')]).toEqual([undefined, false])
  expect(reloaded().isChangedElsewhere('b', 'newer')).toBe(true)
  edits.delete('b')
  expect(localStorage).toHaveLength(0)
})

it('has one text for all windows, and a long one for its own, which replaces nothing that another has saved', () => {
  const [edits, other] = [new KeptEdits('note'), new KeptEdits('note')]
  edits.edit('a', 'mine', 'old')
  other.edit('a', 'mine, longer', 'old')
  expect([edits.get('a'), reloaded().get('a')]).toEqual(['mine, longer', 'mine, longer'])
  // The storage has no room for it.
  const long = 'mine'.repeat(100_000)
  // 400,000 characters exceed the 200,000 that set would store, so the text stays in this instance
  // and the shorter stored one is removed. get asks memory first, so 'theirs' can't hide it.
  edits.edit('a', long, 'old')
  other.edit('a', 'theirs', 'old')
  expect([edits.get('a'), other.get('a')]).toEqual([long, 'theirs'])
  other.delete('a')
  expect([edits.get('a'), edits.isChangedElsewhere('a', 'theirs')]).toEqual([long, true])
})

/** The storage tells every window but the one that has changed it. */
function tellOf(change: () => void): void {
  const stored = () => new Map(Object.entries<string>(localStorage))
  const before = stored()
  change()
  const after = stored()
  for (const key of new Set([...before.keys(), ...after.keys()])) {
    const [oldValue = null, newValue = null] = [before.get(key), after.get(key)]
    // Every instance here hears this, also the one that made the change. delete has dropped its
    // written entry by then, so it doesn't take the text back.
    if (oldValue !== newValue) window.dispatchEvent(new StorageEvent('storage', { key, oldValue, newValue }))
  }
}

it('stays where it was written when another window discards it, and goes when that has saved it', () => {
  const [edits, other] = [new KeptEdits('note'), new KeptEdits('note')]
  edits.edit('a', 'mine', 'old')
  tellOf(() => other.delete('a'))
  expect([edits.get('a'), other.get('a'), reloaded().get('a')]).toEqual(['mine', undefined, undefined])
  expect(['old', 'new'].map((saved) => edits.isChangedElsewhere('a', saved))).toEqual([false, true])

  edits.edit('a', 'mine, longer', 'old')
  // The event for the sent text makes the first instance forget that it wrote 'a', so the removal
  // that follows no longer brings the text back from oldValue.
  tellOf(() => other.noteSent('a', 'mine, longer'))
  tellOf(() => other.delete('a'))
  expect(edits.get('a')).toBeUndefined()
})

it('takes for nobody else’s what a save has left there without an answer', () => {
  const edits = new KeptEdits('note')
  edits.edit('a', 'mine', 'old')
  edits.noteSent('a', 'mine')
  edits.edit('a', 'mine, longer', 'old')
  for (const known of [edits, reloaded()])
    expect(['mine', 'theirs'].map((saved) => known.isChangedElsewhere('a', saved))).toEqual([false, true])
  // The next one doesn't even arrive.
  edits.check('a', 'mine')
  edits.noteSent('a', 'mine, longer')
  edits.edit('a', 'mine, longest', 'old')
  // This passes because the check before made 'mine' the base; the 'old' given to edit since then
  // is ignored.
  edits.check('a', 'mine')
  expect(() => edits.check('a', 'theirs')).toThrow('Somebody else has changed this')
  edits.delete('a')
  expect(localStorage).toHaveLength(0)
})
