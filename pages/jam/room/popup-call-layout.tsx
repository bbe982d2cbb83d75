/*
 * Lays out a call in its own window: the stage, an error if there is one, and the control bar.
 * While the picture-in-picture window is open, a placeholder takes the stage's place. The bar's
 * pop-out button and the button in the placeholder act on the same open state, so the call can be
 * brought back from either.
 */
import { PictureInPicture2 } from 'lucide-react'
import type { JamParticipant } from '@/core/records'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/states'
import { useJamDocumentPip } from '../pip/use-document-pip'
import { JamControlBar } from './control-bar'
import { JamErrorBar } from './error-bar'
import type { CallActions } from './jam-room'
import { JamStage } from './stage'

interface JamPopupCallLayoutProps extends CallActions {
  roster: readonly JamParticipant[]
  error?: string | undefined
}

/** The call in a browser's pop-up window, from which it can go on into a smaller one. */
export function JamPopupCallLayout({ roster, error, ...actions }: JamPopupCallLayoutProps) {
  // Called above the switch between stage and placeholder, so the hook stays mounted when one
  // replaces the other.
  const { openPip, closePip, isPipOpen } = useJamDocumentPip(actions.onLeave, roster)
  return (
    <>
      {isPipOpen ? <JamPopOutPlaceholder onReturn={closePip} /> : <JamStage />}
      {error && <JamErrorBar error={error} />}
      <JamControlBar
        {...actions}
        isPipActive={isPipOpen}
        onPopOut={() => (isPipOpen ? closePip() : void openPip())}
      />
    </>
  )
}

const JamPopOutPlaceholder = ({ onReturn }: { onReturn: () => void }) => (
  <EmptyState
    icon={<PictureInPicture2 />}
    title="This jam is playing in the pop-out"
    description="Keep it floating while you work elsewhere — you're still in the call."
    action={<Button onClick={onReturn}>Return to the full view</Button>}
  />
)
