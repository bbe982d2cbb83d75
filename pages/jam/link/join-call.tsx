/*
 * Draws the screen for each step of getting into a call, with the steps themselves kept by
 * useJoin. The caller supplies the requests as a Way, the wording, and a render function for
 * whatever the user asks with. A session replaces all of these screens with the room; leaving or
 * being disconnected changes the step, which picks the screen to come back to.
 */
import { Ban, DoorOpen, PhoneOff, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/button'
import { LoadingNote } from '@/ui/states'
import { JamPageShell } from '../jam-page-shell'
import { JamRoom } from '../room/jam-room'
import { JamDevicePreview } from './device-preview'
import { useJoin, type Way } from './use-join'

interface ScreenTexts {
  title: string
  description: string
}

interface AskingTexts extends ScreenTexts {
  /** Of the button with which the user asks. */
  submit: string
}

export interface JoinTexts {
  asking: AskingTexts
  waiting: ScreenTexts
  left: AskingTexts
  error: AskingTexts
}

interface JoinCallProps {
  way: Way
  texts: JoinTexts
  /** Of somebody whom the pages don't know. */
  guestName?: string
  /**
   * False while the details to ask with are incomplete, as with a guest form that has no name.
   */
  canAsk?: boolean
  /** What the user asks with. */
  children: (submit: string, isBusy: boolean, ask: () => void) => ReactNode
}

/** From the door of a call into it, and out again. */
export function JoinCall({ way, texts, guestName, canAsk = true, children }: JoinCallProps) {
  const { step, session, preview, ask, startAnew, leave, onDisconnected } = useJoin(way)
  const aside = <JamDevicePreview name={guestName} {...preview} />
  // Tested before the step, which is still 'admitted' during the call and would show the lobby
  // instead of the room.
  if (session)
    return (
      <div className="flex h-dvh">
        <JamRoom
          variant="popup"
          join={session}
          participants={session.jam.participants}
          onLeave={leave}
          onDisconnected={onDisconnected}
        />
      </div>
    )
  switch (step) {
    case 'waiting':
    // Admitted but without a session yet: joining is under way, so the lobby simply stays.
    case 'admitted':
      return (
        <JamPageShell
          tone="waiting"
          icon={<DoorOpen />}
          eyebrow="In the lobby"
          {...texts.waiting}
          aside={aside}
        >
          <LoadingNote className="justify-center">Your request has been sent</LoadingNote>
        </JamPageShell>
      )
    case 'ended':
      return <JamEnded />
    // The form isn't on this screen. A complete set of details is sent again at once; otherwise
    // startAnew leads back to the form.
    case 'denied':
      return (
        <JamPageShell
          tone="danger"
          icon={<Ban />}
          title="Request declined"
          description="The host didn't admit you to this jam."
        >
          <Button
            variant="ghost"
            className="text-primary"
            onClick={() => (canAsk ? void ask() : startAnew())}
          >
            Request again
          </Button>
        </JamPageShell>
      )
    // Left for here are 'asking', 'requesting', 'left' and 'error'.
    default: {
      const isBusy = step === 'requesting'
      // 'requesting' has no texts of its own and borrows those of 'asking'. The submit label is
      // split off because it belongs to the button, not to the shell.
      const { submit, ...shown } = texts[isBusy ? 'asking' : step]
      // After a failure the preview stays for guests only; without a guestName it is dropped.
      const hasFailed = step === 'error'
      return (
        <JamPageShell
          tone={hasFailed ? 'danger' : 'brand'}
          icon={hasFailed ? <TriangleAlert /> : <DoorOpen />}
          {...shown}
          aside={hasFailed && guestName === undefined ? undefined : aside}
        >
          {children(submit, isBusy, () => void ask())}
        </JamPageShell>
      )
    }
  }
}

/**
 * Has no submit label, so whoever uses it as the error texts of a JoinTexts must add one.
 */
export const UNREACHABLE: ScreenTexts = {
  title: 'Something went wrong',
  description: "Couldn't reach the jam. Please try again.",
}

export const JamEnded = () => (
  <JamPageShell
    tone="neutral"
    icon={<PhoneOff />}
    title="Jam ended"
    description="This jam has already ended."
  />
)
