// @vitest-environment happy-dom
import { RoomContext } from '@livekit/components-react'
import { fireEvent, render, waitFor } from '@testing-library/react'
import { Room, Track } from 'livekit-client'
import { MemoryRouter } from 'react-router'
import { expect, test, vi } from 'vitest'
import { TooltipProvider } from '@/ui/tooltip'
import { MediaControl } from './media-control'

vi.mock('./device-picker', () => ({ JamDevicePicker: () => null }))

test('a camera that opens after its user has left changes nothing any more', async () => {
  let open = () => {}
  // Both rooms wait on this one promise, so a single `open()` finishes the two cameras together.
  const opening = new Promise<undefined>((resolve) => (open = () => resolve(undefined)))
  // Mounts a control in a room of its own and presses it, leaving the camera half open.
  const enter = () => {
    const room = new Room()
    vi.spyOn(room.localParticipant, 'setCameraEnabled').mockReturnValue(opening)
    const onToggled = vi.fn()
    // Each render has its own container, which also confines `getByRole` to it; otherwise the two
    // "Off" buttons would be found together.
    const { getByRole, unmount } = render(
      <MemoryRouter>
        <TooltipProvider>
          <RoomContext value={room}>
            <MediaControl
              source={Track.Source.Camera}
              kind="videoinput"
              on={{ icon: null, label: 'Camera' }}
              off={{ icon: null, label: 'Off' }}
              onToggled={onToggled}
              onDeviceChosen={() => {}}
            />
          </RoomContext>
        </TooltipProvider>
      </MemoryRouter>,
      { container: document.body.appendChild(document.createElement('div')) },
    )
    fireEvent.click(getByRole('button', { name: 'Off' }))
    return { onToggled, unmount }
  }
  const [left, stayed] = [enter(), enter()]
  // Has to come before `open()`: the control must be gone while its toggle is still pending.
  left.unmount()
  open()
  // The control that stayed shows that the promise has been followed up. Without waiting for it,
  // the next check could pass merely because nothing had run yet.
  await waitFor(() => expect(stayed.onToggled).toHaveBeenCalledOnce())
  expect(left.onToggled).not.toHaveBeenCalled()
  stayed.unmount()
})
