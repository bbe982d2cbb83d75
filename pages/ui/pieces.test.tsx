// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { UserAvatar } from './avatar'
import { Button } from './button'
import { ConfirmDialog } from './confirm-dialog'
import { Dialog } from './dialog'
import { Field } from './field'
import { FormDialog } from './form-dialog'
import { IconByName } from './icon-by-name'
import { Input, TextArea } from './input'
import { ListRow } from './list-row'
import { ContextMenu, MenuItem } from './menu'
import { Popover } from './popover'
import { Select, SelectItem } from './select'
import { pressBeside } from './testing'
import { TooltipProvider } from './tooltip'
import { usePanelResize } from './use-panel-resize'

// Some tests replace `matchMedia` or the animation frame functions, which must not reach the next
// test.
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

describe('a field', () => {
  test('gives its control the name, and the error in place of the hint', () => {
    const field = (error?: string) => (
      <Field label="E-mail" hint="The one you work with" error={error}>
        <Input />
      </Field>
    )
    const { rerender } = render(field())
    const control = screen.getByLabelText('E-mail')
    // Looked up anew on each call, since the control may point to another element once the error
    // has replaced the hint.
    const description = () => document.getElementById(control.getAttribute('aria-describedby')!)?.textContent
    expect([description(), control.getAttribute('aria-invalid')]).toEqual(['The one you work with', 'false'])
    rerender(field('No such address'))
    expect([description(), control.getAttribute('aria-invalid')]).toEqual(['No such address', 'true'])
  })

  test('names a select as well', () => {
    render(
      <Field label="Role">
        <Select value="admin" onValueChange={() => {}}>
          <SelectItem value="admin">Admin</SelectItem>
        </Select>
      </Field>,
    )
    expect(screen.getByRole('combobox', { name: 'Role' })).toBeTruthy()
  })

  // The popover stands inside the field in the React tree. If the field's name reached its content
  // as well, the box would no longer be found as "Search".
  test('gives its name to nothing that floats over it', () => {
    render(
      <Field label="Prompt">
        <Popover open label="Variables" trigger={<Button>Insert</Button>}>
          <Input aria-label="Search" />
        </Popover>
      </Field>,
    )
    expect(screen.getByRole('textbox', { name: 'Search' })).toBeTruthy()
  })
})

test('a busy button keeps the focus and neither acts nor submits again', () => {
  const press = vi.fn<() => void>()
  const submit = vi.fn<() => void>()
  const form = (busy: boolean) => (
    <form onSubmit={submit}>
      <Button type="submit" busy={busy} onClick={press}>
        Save
      </Button>
    </form>
  )
  const { rerender } = render(form(false))
  const button = screen.getByRole('button', { name: 'Save' })
  button.focus()
  rerender(form(true))
  // The focus is checked along with the two handlers, because a natively disabled button would be
  // silent too but can lose the focus.
  fireEvent.click(button)
  expect([document.activeElement === button, press.mock.calls, submit.mock.calls]).toEqual([true, [], []])
})

test('a confirmation that fails stays with the reason, and closes once the act succeeds', async () => {
  // The first call fails and each later one succeeds, so the two presses below go through both
  // outcomes.
  const act = vi
    .fn<() => Promise<void>>()
    .mockRejectedValueOnce(new Error('The flow is running.'))
    .mockResolvedValue()
  // Holds the open state as an owner would; with a fixed `open` the dialog could not be seen to
  // close.
  function Asked() {
    const [open, setOpen] = useState(true)
    return (
      <ConfirmDialog
        open={open}
        onOpenChange={setOpen}
        title="Delete the flow?"
        description="For good."
        confirmLabel="Delete"
        onConfirm={act}
      />
    )
  }
  render(<Asked />)
  fireEvent.click(screen.getByRole('button', { name: 'Delete' }))
  await screen.findByText('The flow is running.')
  fireEvent.click(screen.getByRole('button', { name: 'Delete' }))
  await waitFor(() => expect(screen.queryByRole('alertdialog')).toBeNull())
  expect(act).toHaveBeenCalledTimes(2)
})

test('a dialog outlasts a double click on what opens it, and gives the focus back', async () => {
  function Page() {
    const [open, setOpen] = useState(false)
    return (
      <TooltipProvider>
        <button type="button" onClick={() => setOpen(true)}>
          New
        </button>
        <Dialog open={open} onOpenChange={setOpen} title="New project">
          <Input />
        </Dialog>
      </TooltipProvider>
    )
  }
  render(<Page />)
  const button = screen.getByText('New')
  // A fired click does not move the focus as a real one does, so the button gets it by hand;
  // otherwise there would be nothing to give it back to.
  button.focus()
  fireEvent.click(button)
  const field = await screen.findByRole('textbox')
  const veil = await pressBeside({ isLate: false })
  // `fireEvent` returns false when the default was prevented. That is what keeps a press on the
  // veil from taking the focus out of the field.
  expect([fireEvent.mouseDown(veil), document.activeElement]).toEqual([false, field])
  fireEvent.keyDown(field, { key: 'Escape' })
  await waitFor(() => expect(document.activeElement).toBe(button))
})

test('no slip of the hand takes what is written in a form, nor does its sending', async () => {
  // A mock that closes nothing: the form stays drawn after the first call, and the same fields can
  // be written in next.
  const close = vi.fn()
  const form = (isBusy: boolean) => (
    <TooltipProvider>
      <FormDialog title="New" submitLabel="Save" isBusy={isBusy} onSubmit={vi.fn()} onClose={close}>
        <Input />
        <TextArea />
      </FormDialog>
    </TooltipProvider>
  )
  const { rerender } = render(form(false))
  const fields = screen.getAllByRole('textbox')
  await pressBeside({ isLate: true })
  // An untouched form does close on a press beside it. After something is written the count must
  // stay at one, so the second press has changed nothing.
  expect(close).toHaveBeenCalledOnce()
  fireEvent.input(fields[0]!, { target: { value: 'Written' } })
  await pressBeside({ isLate: true })
  expect(close).toHaveBeenCalledOnce()
  // While sending, both the input and the text area must be read-only, so that the text can't
  // drift from what is being sent.
  rerender(form(true))
  for (const field of fields) expect(field).toHaveProperty('readOnly', true)
})

// The last column tells whether a press beside the dialog may close it. Written text alone is not
// enough to keep it open; it takes a footer or a form around the field.
test.each([
  ['stays with what its buttons would send', { footer: <Button>Send</Button>, children: <Input /> }, false],
  [
    'stays with what is written in a form',
    {
      children: (
        <form>
          <Input />
        </form>
      ),
    },
    false,
  ],
  ['closes with what was only searched for', { children: <Input /> }, true],
])('a dialog that one presses beside %s', async (_what, content, closes) => {
  const close = vi.fn()
  render(
    <TooltipProvider>
      <Dialog open onOpenChange={close} title="Forward" {...content} />
    </TooltipProvider>,
  )
  fireEvent.input(screen.getByRole('textbox'), { target: { value: 'Written' } })
  await pressBeside({ isLate: true })
  // The flag becomes a count of calls: false expects 0 and true expects 1.
  expect(close).toHaveBeenCalledTimes(Number(closes))
})

// Closing moves the panel from 'asked' to 'filled', which removes the very button that had the
// focus. The `aside` that held the button has to receive it instead.
test('a dialog whose opener is gone leaves the focus where that stood', async () => {
  function Panel() {
    const [step, setStep] = useState<'empty' | 'asked' | 'filled'>('empty')
    return (
      <TooltipProvider>
        <aside>
          {step === 'filled' || (
            <button type="button" onClick={() => setStep('asked')}>
              Add the first
            </button>
          )}
        </aside>
        <Dialog open={step === 'asked'} onOpenChange={() => setStep('filled')} title="New" />
      </TooltipProvider>
    )
  }
  render(<Panel />)
  const button = screen.getByText('Add the first')
  button.focus()
  fireEvent.click(button)
  fireEvent.keyDown(await screen.findByRole('dialog'), { key: 'Escape' })
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole('complementary')))
})

test('what floats gives the focus back, unless somebody writes elsewhere by now', async () => {
  render(
    <>
      <Popover trigger={<button type="button">News</button>} label="News">
        <button type="button">Read</button>
      </Popover>
      <Input aria-label="Search" />
    </>,
  )
  const [trigger, field] = [screen.getByText('News'), screen.getByRole('textbox')]
  // Returns right after the Escape key, without waiting for the focus to go back. The first round
  // waits for that return; the second moves the focus to the field before it can happen.
  const openAndClose = async () => {
    fireEvent.click(trigger)
    fireEvent.keyDown(await screen.findByRole('dialog'), { key: 'Escape' })
  }
  await openAndClose()
  await waitFor(() => expect(document.activeElement).toBe(trigger))
  await openAndClose()
  field.focus()
  await new Promise((resolve) => setTimeout(resolve)) // by then the focus would have gone back
  expect(document.activeElement).toBe(field)
})

test('a row opens once by a press or two, and shows its menu on a secondary press', async () => {
  const open = vi.fn<() => void>()
  const rename = vi.fn<() => void>()
  render(
    <ContextMenu items={<MenuItem onSelect={rename}>Rename</MenuItem>}>
      <ListRow onClick={open}>launch</ListRow>
    </ContextMenu>,
  )
  const row = screen.getByRole('button', { name: 'launch' })
  // The `detail` of a click is its count within a series, so these two are what a browser sends
  // for a double click. The row must open on the first alone.
  fireEvent.click(row, { detail: 1 })
  fireEvent.click(row, { detail: 2 })
  // The menu does not exist before this event; it is mounted and opened by it, which is why the
  // item is awaited below.
  fireEvent.contextMenu(row)
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Rename' }))
  expect([open.mock.calls.length, rename.mock.calls.length]).toEqual([1, 1])
})

describe('an avatar', () => {
  // Image and initials are both in the document the whole time and differ only in this class, so
  // finding an element does not prove that it can be seen.
  const isShown = (element: Element) => !element.classList.contains('opacity-0')

  test('shows its initials until the image has loaded, and again when it fails', () => {
    render(<UserAvatar label="Mina Kovač" imageUrl="https://images.example/mina.png" />)
    const image = screen.getByAltText('Mina Kovač')
    const initials = screen.getByText('MK')
    expect([isShown(image), isShown(initials)]).toEqual([false, true])
    fireEvent.load(image)
    expect([isShown(image), isShown(initials)]).toEqual([true, false])
    // A second avatar with the same address shows its image without a load event of its own, so
    // what has loaded must be remembered beyond a single avatar.
    render(<UserAvatar label="Again" imageUrl="https://images.example/mina.png" />)
    expect(isShown(screen.getByAltText('Again'))).toBe(true)
    fireEvent.error(image)
    expect([isShown(image), isShown(initials)]).toEqual([false, true])
  })

  test('of an agent has neither image nor online dot', () => {
    vi.stubGlobal('matchMedia', () => ({ matches: true }))
    render(<UserAvatar label="Orvel" isBot online imageUrl="https://images.example/orvel.png" />)
    // An image or a dot with the role of an image would add an entry here; only the avatar itself
    // may be found.
    expect(screen.getAllByRole('img').map((image) => image.getAttribute('aria-label'))).toEqual(['Orvel'])
  })
})

test('a name that the icon set lacks shows the fallback at once', () => {
  // Every plain object inherits a `constructor`, so a careless lookup by name would find something
  // that is no icon. The query below does not wait, which proves that the fallback is there from
  // the first render.
  render(<IconByName name="constructor" fallback="none" />)
  expect(screen.getByText('none')).toBeTruthy()
})

describe('resizing a panel', () => {
  // The handle and the tests share this one array, so it is emptied in place before each test and
  // not replaced.
  const widths: number[] = []
  const ended = vi.fn<(width: number) => void>()
  let frames: FrameRequestCallback[] = []

  function Handle() {
    // With direction -1 a move to the left widens. From 300 at x 500, a move to 460 gives 300 + 40
    // = 340, and one to 100 gives 700, which is cut to 400.
    const onPointerDown = usePanelResize({
      direction: -1,
      min: 200,
      max: 400,
      getWidth: () => 300,
      setWidth: (width) => widths.push(width),
      onResizeEnd: ended,
    })
    return <button type="button" aria-label="Resize" onPointerDown={onPointerDown} />
  }
  // The queue is emptied before its callbacks run, so a frame requested by one of them waits for
  // the next call.
  const nextFrame = () => act(() => frames.splice(0).forEach((draw) => draw(0)))
  // Sent to the window and not to the button, as a drag goes on after the pointer has left the
  // handle.
  const move = (clientX: number, pointerId = 1) =>
    window.dispatchEvent(new PointerEvent('pointermove', { pointerId, clientX }))

  beforeEach(() => {
    widths.length = 0
    ended.mockClear()
    frames = []
    // Frames are only collected here and run when a test calls `nextFrame`, so a test decides how
    // many moves fall into one frame. Cancelling drops the whole queue, whichever id is given.
    vi.stubGlobal('requestAnimationFrame', (draw: FrameRequestCallback) => frames.push(draw))
    vi.stubGlobal('cancelAnimationFrame', () => (frames = []))
    // An unusual cursor set beforehand lets a test tell putting the old value back from merely
    // clearing it.
    document.body.style.cursor = 'help'
    render(<Handle />)
  })
  const press = (more: PointerEventInit = {}) =>
    fireEvent.pointerDown(screen.getByRole('button'), {
      pointerId: 1,
      clientX: 500,
      pointerType: 'mouse',
      ...more,
    })

  test('applies the newest position once a frame, within the bounds', () => {
    press()
    expect(document.body.style.cursor).toBe('col-resize')
    // Both moves fall into one frame, so only 460 counts and 310 is never applied. The move of
    // pointer 2 belongs to another finger or device; if it were followed, the first width would be
    // 400.
    move(490)
    move(460)
    move(100, 2)
    nextFrame()
    move(100)
    nextFrame()
    expect(widths).toEqual([340, 400])
  })

  test('ends with the last position when the window loses the focus, and puts the page back', () => {
    press()
    move(480)
    // Losing the focus ends the drag with the move to 480, which makes 320, although no frame has
    // run yet. The later move to 100 must then change nothing.
    window.dispatchEvent(new Event('blur'))
    move(100)
    nextFrame()
    expect([widths, ended.mock.calls, document.body.style.cursor]).toEqual([[320], [[320]], 'help'])
  })

  test('starts with the main button alone', () => {
    // Button 2 is the secondary one, which opens menus; no drag may begin, so the move after it
    // leaves no width.
    press({ button: 2 })
    move(100)
    nextFrame()
    expect(widths).toEqual([])
  })
})
