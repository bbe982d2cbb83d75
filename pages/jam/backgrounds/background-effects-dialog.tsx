/*
 * Gives a participant the button and the dialog for choosing what stands behind their camera
 * picture. The button, the choices and the preview all read the same provided state, so nothing
 * but the open flag is passed down, and a choice made in the dialog shows on the button as well.
 * They have to be rendered below JamBackgroundEffectsProvider. Opening the dialog also starts
 * loading what the first effect needs.
 */
import { Sparkles } from 'lucide-react'
import { useState } from 'react'
import { Dialog } from '@/ui/dialog'
import { FailureNote } from '@/ui/states'
import { ControlButton } from '../room/control-button'
import { usePlaying } from '../use-playing'
import { BackgroundChoices } from './background-choices'
import { useJamBackgroundEffects } from './background-effects'
import { prewarmBackgroundSegmenter } from './background-processor'

export function JamBackgroundsButton() {
  const { isSupported, selection } = useJamBackgroundEffects()
  const [isOpen, setOpen] = useState(false)
  // A remembered choice alone doesn't light the button: with a stored blur in a browser that lacks
  // support, isOn is false and the button stays neutral.
  const isOn = isSupported && selection.kind !== 'none'
  return (
    <>
      <ControlButton
        icon={<Sparkles />}
        label="Backgrounds"
        tooltip={
          isSupported ? 'Backgrounds & effects' : "Backgrounds and effects aren't supported in this browser"
        }
        tone={isOn ? 'active' : 'neutral'}
        aria-pressed={isOn}
        disabled={!isSupported}
        onClick={() => {
          setOpen(true)
          // Loading begins while the user is still choosing, which shortens the wait for the first
          // effect. Nobody waits for it here: a failure is caught inside, and opening the dialog
          // again gets the same promise instead of a second load.
          void prewarmBackgroundSegmenter()
        }}
      />
      <JamBackgroundEffectsDialog open={isOpen} onOpenChange={setOpen} />
    </>
  )
}

interface JamBackgroundEffectsDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
}

const JamBackgroundEffectsDialog = (opening: JamBackgroundEffectsDialogProps) => (
  <Dialog
    {...opening}
    title="Backgrounds and effects"
    description="Choose how you appear to others on this call."
    size="xl"
    focusesFields={false}
  >
    <Choices />
  </Dialog>
)

function Choices() {
  const { selection, setSelection, error, customImages, addCustomImage } = useJamBackgroundEffects()
  return (
    <div className="grid gap-6 md:grid-cols-[1fr_18rem]">
      <div className="flex min-w-0 flex-col gap-5 max-md:order-2">
        {error && <FailureNote>{error}</FailureNote>}
        <BackgroundChoices
          selection={selection}
          ownImages={customImages}
          groupClass="grid grid-cols-4 gap-2 lg:grid-cols-6"
          onSelect={setSelection}
          onUpload={(file) => void addCustomImage(file)}
        />
      </div>
      <Preview />
    </div>
  )
}

function Preview() {
  const { localVideoTrack: track } = useJamBackgroundEffects()
  // This is the very track that the effect is put on. It is undefined while the camera is off, and
  // the hint takes the place of the video then. The mirroring is mere styling of this element and
  // doesn't change the track.
  const video = usePlaying(track)
  return (
    <div className="text-center text-sm text-muted-foreground max-md:order-1">
      <div className="grid aspect-video place-items-center overflow-hidden rounded-lg bg-black px-4 text-white/80">
        {track ? (
          <video ref={video} autoPlay playsInline muted className="size-full -scale-x-100 object-cover" />
        ) : (
          'Turn on your camera to preview effects'
        )}
      </div>
      <p className="mt-2">Preview</p>
    </div>
  )
}
