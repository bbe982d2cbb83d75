// @vitest-environment happy-dom
import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { useSharedChoice, useSharedEdit } from './use-shared-edit'

/** Opens a form for a record that the service holds, and that others change at any time. */
function open() {
  // With `isCutOff` a write is stored and fails afterwards, as when the answer gets lost. With
  // `isLate` it succeeds, but the record goes on showing the old state.
  const service = { record: { name: 'Shop', text: 'Sells' }, isCutOff: false, isLate: false }
  const form = renderHook(
    ({ saved }) =>
      useSharedEdit({
        saved,
        read: async () => {
          // `useSharedEdit` expects a read to show up in `saved` as well, since conflicts are
          // worked out from `saved` and not from the answer.
          form.rerender({ saved: service.record })
          return service.record
        },
        write: async (record) => {
          if (service.isLate) return
          service.record = record
          if (service.isCutOff) throw new Error('Network error')
          form.rerender({ saved: record })
        },
      }),
    { initialProps: { saved: service.record } },
  )
  // Taken anew at each call: `change` and `save` belong to one render and know only the edits of
  // that one.
  const now = () => form.result.current
  return {
    service,
    now,
    arrive: () => form.rerender({ saved: service.record }),
    type: (changes: Partial<typeof service.record>) => act(() => now().change(changes)),
    save: async () => {
      let isSaved: boolean | undefined
      await act(async () => void (isSaved = await now().save()))
      return isSaved
    },
  }
}

test('what nobody edits here follows the others, and is saved as they have left it', async () => {
  const { service, now, arrive, type, save } = open()
  type({ name: 'Store' })
  service.record = { name: 'Shop', text: 'Sells and repairs' }
  arrive()
  expect(now().value).toEqual({ name: 'Store', text: 'Sells and repairs' })
  // Not shown to the form yet, so only the read within `save` can find it.
  service.record = { name: 'Shop', text: 'Repairs' }
  expect(await save()).toBe(true)
  expect([service.record, now().hasChanges]).toEqual([{ name: 'Store', text: 'Repairs' }, false])
  // 'Shop' makes the record equal to the one that the save was made on. It shows only because
  // `written` was dropped as soon as `saved` moved on; otherwise 'Store' would still stand in for
  // it.
  for (const name of ['Shop', 'Sold']) {
    service.record = { name, text: 'Repairs' }
    arrive()
    expect(now().value.name).toBe(name)
  }
})

test.each([
  ['onKeepMine', { name: 'Mine', text: 'Mine too' }],
  ['onTakeTheirs', { name: 'Theirs', text: 'Mine too' }],
] as const)('where somebody else has changed the same, nothing is saved before %s', async (decide, saved) => {
  const { service, now, type, save } = open()
  type({ name: 'Mine', text: 'Mine too' })
  service.record = { name: 'Theirs', text: 'Sells' }
  expect(await save()).toBe(false)
  expect([service.record.name, now().value.name]).toEqual(['Theirs', 'Mine'])
  // The text was edited too, but the others have left it at 'Sells', so there is nothing to decide
  // about it.
  expect(now().conflicts).toMatchObject([{ name: 'name', mine: 'Mine', theirs: 'Theirs' }])
  // A decision only changes the edit: keeping mine bases it on 'Theirs', taking theirs forgets it.
  // It takes a second save to write, and that one sends the text in both cases.
  act(() => now().conflicts[0]![decide]())
  expect(now().conflicts).toEqual([])
  expect(await save()).toBe(true)
  expect(service.record).toEqual(saved)
})

test('what a save has left there without an answer counts as nobody else’s', async () => {
  const { service, type, save } = open()
  type({ text: 'Repairs' })
  service.isCutOff = true
  await expect(save()).rejects.toThrow('Network error')
  service.isCutOff = false
  // `join` noted 'Repairs' in `madeFrom` before the write, and this edit carries that on. The next
  // save reads 'Repairs' and knows it as one's own; without the note it would be a conflict with
  // 'Sells'.
  type({ text: 'Repairs, and sells' })
  expect(await save()).toBe(true)
  expect(service.record.text).toBe('Repairs, and sells')
})

// 'Sells' is what the record began with. It is unsaved all the same, because 'Repairs' is on its
// way and would otherwise be what remains.
test.each(['Sells', 'Repairs, and sells'])(
  'what is typed while a save runs, as %j, is still to be saved, and nobody else’s',
  async (typed) => {
    const { service, now, type, save } = open()
    type({ text: 'Repairs' })
    let saving: Promise<boolean> | undefined
    // The promise is kept and not awaited, so that the next text is typed between the read and the
    // end of the save.
    act(() => void (saving = now().save()))
    type({ text: typed })
    await act(() => saving)
    // `settle` keeps an edit that has changed since and bases it on 'Repairs', so the second save
    // finds no conflict.
    expect([service.record.text, now().value.text, now().hasChanges]).toEqual(['Repairs', typed, true])
    expect([await save(), now().conflicts]).toEqual([true, []])
    expect(service.record.text).toBe(typed)
  },
)

test('what was saved stays in view until the record shows it, and follows the others from then on', async () => {
  const { service, now, arrive, type, save } = open()
  service.isLate = true
  // The second round edits on top of a text that the service doesn't show yet. What it reads is
  // still 'Sells', which `withWritten` takes for the saved 'Repairs'.
  for (const text of ['Repairs', 'Repairs, and sells']) {
    type({ text })
    expect([await save(), now().conflicts]).toEqual([true, []])
    expect([now().value.text, now().hasChanges]).toEqual([text, false])
  }
  for (const text of ['Repairs, and sells', 'Sells']) {
    service.record = { name: 'Shop', text }
    arrive()
    expect(now().value.text).toBe(text)
  }
})

test('a text that has arrived without an answer follows the others, as any that nobody edits', async () => {
  const { service, now, arrive, type, save } = open()
  type({ text: 'Repairs' })
  service.isCutOff = true
  await expect(save()).rejects.toThrow('Network error')
  // The failed save leaves its edit in place. When 'Repairs' arrives the edit is dropped; if it
  // stayed, it would cover 'Sells again'.
  for (const text of ['Repairs', 'Sells again']) {
    service.record = { name: 'Shop', text }
    arrive()
    expect([now().value.text, now().hasChanges]).toEqual([text, false])
  }
})

test('whoever takes back what was typed has changed nothing, whatever others have made of it meanwhile', async () => {
  const { service, now, arrive, type, save } = open()
  type({ name: 'Shops' })
  service.record = { name: 'Theirs', text: 'Sells' }
  arrive()
  // Back at the text that the edit was made from, so no edit is left and the others' name shows
  // through.
  type({ name: 'Shop' })
  expect([now().value.name, now().hasChanges]).toEqual(['Theirs', false])
  // Without changes `save` answers true at once and reads nothing.
  expect([await save(), now().conflicts]).toEqual([true, []])
})

test('nobody is asked about a text that others have come to as well', async () => {
  const { service, now, arrive, type, save } = open()
  // The space at the end makes no difference to the comparison, so the name isn't sent and the
  // record keeps 'Store' without it.
  type({ name: 'Store ', text: 'Repairs' })
  service.record = { name: 'Store', text: 'Sells' }
  expect([await save(), now().conflicts]).toEqual([true, []])
  expect(service.record).toEqual({ name: 'Store', text: 'Repairs' })

  type({ name: 'Mine' })
  service.record = { name: 'Theirs', text: 'Repairs' }
  expect([await save(), now().conflicts.length]).toEqual([false, 1])
  // The others arrive at 'Mine' while the question is open, which answers it.
  service.record = { name: 'Mine', text: 'Repairs' }
  arrive()
  expect(now().conflicts).toEqual([])

  type({ text: 'Sells' })
  service.record = { name: 'Mine', text: 'Sells' }
  arrive()
  // This edit starts from the 'Sells' that has arrived. Counted from the earlier 'Repairs', it
  // would be a conflict.
  type({ text: 'Sells again' })
  expect([await save(), now().conflicts]).toEqual([true, []])
})

test('a choice keeps what others add and remove meanwhile', () => {
  const choice = renderHook(({ saved }) => useSharedChoice(saved), { initialProps: { saved: ['a', 'b'] } })
  const toggle = (id: string) => act(() => choice.result.current.toggle(id))
  toggle('c')
  // One array for both renders: `chosen` is memoized by the identity of `saved`, which the `toBe`
  // below relies on.
  const saved = ['b', 'd']
  choice.rerender({ saved })
  toggle('b')
  const { chosen } = choice.result.current
  // 'a' went with the others' change and 'b' with the toggle; 'd' is theirs, and one's own 'c'
  // comes last.
  expect(chosen).toEqual(['d', 'c'])
  choice.rerender({ saved })
  expect(choice.result.current.chosen).toBe(chosen)
  expect(choice.result.current.onTopOf(['b', 'd', 'e'])).toEqual(['d', 'e', 'c'])
})
