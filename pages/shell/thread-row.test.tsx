// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { NamedElsewhere } from '@/core/shared-edit'
import type { Rename } from '@/projects/rename-field'
import { TooltipProvider } from '@/ui/tooltip'
import { ROW_PREFETCH_DELAY_MS, ThreadRow, type ThreadRowProps } from './thread-row'

/**
 * The given props are spread last, so they can replace the title and the empty click handler.
 */
const row = (props: Partial<ThreadRowProps>) => (
  <MemoryRouter>
    <AtomRegistryProvider>
      <TooltipProvider>
        <ThreadRow title="launch" onClick={() => {}} {...props} />
      </TooltipProvider>
    </AtomRegistryProvider>
  </MemoryRouter>
)
/**
 * Matched by its start, so text that follows the title in the button's name does no harm, and the
 * button named "Archive thread" isn't found instead.
 */
const button = () => screen.getByRole<HTMLButtonElement>('button', { name: /^launch/ })
const openMenu = () => fireEvent.contextMenu(button())
const choose = (name: string) => fireEvent.click(screen.getByRole('menuitem', { name }))

// The prefetch test installs fake timers; left in place they would stall the waiting in other
// tests.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

// Each row gets three unread messages. Being open or muted brings the shown count to 0, so the
// mark "3 unread" is expected only for the resting and the pinned row.
test.each([
  ['resting', {}, ['3 unread']],
  ['open', { isActive: true }, []],
  ['muted', { muted: true }, ['Notifications off']],
  ['pinned', { isPinned: true }, ['Pinned', '3 unread']],
])('a row that is %s is marked', (_state, props, marks) => {
  render(row({ unreadCount: 3, ...props }))
  // Compares the order as well: the pin stands before the unread count.
  expect(screen.queryAllByRole('img').map((mark) => mark.getAttribute('aria-label'))).toEqual(marks)
})

test('the menu offers what the row can do; a row that can do nothing has none', () => {
  const { rerender } = render(row({}))
  openMenu()
  expect(screen.queryByRole('menu')).toBeNull()
  // Turning off showArchiveOnHover takes away only the button on the row; Archive stays in the
  // menu.
  rerender(row({ onArchive: async () => {}, onFork: () => {}, showArchiveOnHover: false }))
  openMenu()
  expect(screen.getAllByRole('menuitem').map((item) => item.textContent)).toEqual(['Fork', 'Archive'])
})

test('archiving waits for the flash, happens once, and gives the row back when it fails', async () => {
  let endFlash = () => {}
  // The promise's executor runs at once, so endFlash already holds the resolver when it is called
  // further down.
  const finished = new Promise<void>((resolve) => (endFlash = resolve))
  const animations = vi
    .spyOn(Element.prototype, 'getAnimations')
    .mockReturnValue([{ finished } as unknown as Animation])
  const onArchive = vi.fn<() => Promise<void>>().mockRejectedValue(new Error('No connection'))
  render(row({ onArchive }))
  fireEvent.pointerEnter(button())
  const archive = screen.getByRole('button', { name: 'Archive thread' })
  fireEvent.click(archive)
  // The first click has already disabled the row synchronously, so this one must not start a
  // second archiving.
  fireEvent.click(archive)
  // The flash is still pending here: the row is locked, but onArchive hasn't been called.
  expect([button().disabled, onArchive.mock.calls.length]).toEqual([true, 0])
  endFlash()
  await waitFor(() => expect(button().disabled).toBe(false))
  expect(onArchive).toHaveBeenCalledTimes(1)

  // With reduced motion nothing flashes.
  animations.mockReturnValue([])
  // Works only because the failure made the row usable again. With no animations there is nothing
  // to wait for, and onArchive is called without endFlash.
  fireEvent.click(archive)
  await waitFor(() => expect(onArchive).toHaveBeenCalledTimes(2))
})

test('a refused name stays in its field with the reason, and is then made from what its user has seen', async () => {
  // Three answers in order: a plain refusal, news that the name has become "finish" elsewhere, and
  // success.
  const onRename = vi
    .fn<Rename>()
    .mockRejectedValueOnce(new Error('That name is taken'))
    .mockRejectedValueOnce(new NamedElsewhere('finish'))
    .mockResolvedValue()
  render(row({ onRename }))
  openMenu()
  choose('Rename')
  const field = screen.getByRole<HTMLInputElement>('textbox', { name: 'Thread name' })
  fireEvent.change(field, { target: { value: ' start ' } })
  fireEvent.keyDown(field, { key: 'Enter' })
  // Each reason has to show before Enter is pressed again, so the three attempts can't overlap.
  for (const reason of ['That name is taken', /“finish”/]) {
    await screen.findByText(reason)
    fireEvent.keyDown(field, { key: 'Enter' })
  }
  await waitFor(() => expect(screen.queryByRole('textbox')).toBeNull())
  // The names each attempt was made from: first the title, then also the refused "start", and
  // after the change elsewhere only "finish". The typed spaces are trimmed from mine in all three.
  const madeFrom = [['launch'], ['launch', 'start'], ['finish']]
  expect(onRename.mock.calls).toEqual(madeFrom.map((madeFrom) => [{ mine: 'start', madeFrom }]))
})

test('resting on a row or focusing it warms the conversation, passing over it does not', () => {
  vi.useFakeTimers()
  const onPrefetch = vi.fn<() => void>()
  render(row({ onPrefetch }))
  const wait = (time: number) => act(() => void vi.advanceTimersByTime(time))
  // News has moved the row below a pointer that rests.
  fireEvent.pointerEnter(button())
  // Entering alone starts no timer, however long the pointer rests.
  wait(1000)
  fireEvent.pointerMove(button())
  // One millisecond short of the delay, so leaving still cancels the timer, and the long wait
  // after it must bring no call.
  wait(ROW_PREFETCH_DELAY_MS - 1)
  fireEvent.pointerLeave(button())
  wait(1000)
  expect(onPrefetch).toHaveBeenCalledTimes(0)
  fireEvent.pointerMove(button())
  wait(ROW_PREFETCH_DELAY_MS)
  expect(onPrefetch).toHaveBeenCalledTimes(1)
  // Focus doesn't wait for the delay: the second call comes at once.
  fireEvent.focus(button())
  expect(onPrefetch).toHaveBeenCalledTimes(2)

  // A press moves the pointer, too, and the conversation is open by then.
  fireEvent.pointerMove(button())
  wait(ROW_PREFETCH_DELAY_MS)
  expect(onPrefetch).toHaveBeenCalledTimes(2)
})
