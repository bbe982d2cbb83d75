import type { BackgroundSelection } from '@host/bridge-records'
import { Ban, ImagePlus, Sparkles } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { FailureNote } from '@/ui/states'
import { ControlButton } from '../room/control-button'
import { useJamBackgroundEffects } from './background-effects'
import { backgroundPresetGroups } from './background-presets'
import { prewarmBackgroundSegmenter } from './background-processor'
import { backgroundSelectionKey, NO_BACKGROUND } from './background-selection'
import type { CustomBackgroundImage } from './custom-backgrounds'

export function JamBackgroundsButton() {
  const { isSupported, selection } = useJamBackgroundEffects()
  const [isOpen, setOpen] = useState(false)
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
  const picker = useRef<HTMLInputElement>(null)
  const chosen = backgroundSelectionKey(selection)
  const choice = (own: BackgroundSelection) => ({
    isChosen: backgroundSelectionKey(own) === chosen,
    onClick: () => setSelection(own),
  })
  return (
    <div className="grid gap-6 md:grid-cols-[1fr_18rem]">
      <div className="flex min-w-0 flex-col gap-5 max-md:order-2">
        {error && <FailureNote>{error}</FailureNote>}
        <Group label="Blur and personal">
          <Swatch label="No effect" {...choice(NO_BACKGROUND)}>
            <Ban />
          </Swatch>
          <Swatch label="Slight blur" {...choice({ kind: 'blur', intensity: 'slight' })}>
            <Blurred className="blur-[2px]" />
          </Swatch>
          <Swatch label="Full blur" {...choice({ kind: 'blur', intensity: 'strong' })}>
            <Blurred className="blur-[6px]" />
          </Swatch>
          <Swatch label="Upload your own" isChosen={false} onClick={() => picker.current?.click()}>
            <ImagePlus />
          </Swatch>
          {customImages.map((image) => (
            <Swatch key={image.id} label={image.name} {...choice({ kind: 'custom', imageId: image.id })}>
              <StoredPicture image={image} />
            </Swatch>
          ))}
        </Group>
        <input
          ref={picker}
          type="file"
          accept="image/*"
          hidden
          onChange={(event) => {
            const [file] = event.target.files ?? []
            event.target.value = ''
            if (file) void addCustomImage(file)
          }}
        />
        {backgroundPresetGroups.map(({ id, label, presets }) => (
          <Group key={id} label={label}>
            {presets.map((preset) => (
              <Swatch
                key={preset.id}
                label={preset.name}
                {...choice({ kind: 'preset', presetId: preset.id })}
              >
                <img src={preset.url} alt="" loading="lazy" className="size-full object-cover" />
              </Swatch>
            ))}
          </Group>
        ))}
      </div>
      <Preview />
    </div>
  )
}

const Group = ({ label, children }: { label: string; children: ReactNode }) => (
  <section>
    <h3 className="mb-2 text-sm font-medium">{label}</h3>
    <div className="grid grid-cols-4 gap-2 lg:grid-cols-6">{children}</div>
  </section>
)

interface SwatchProps {
  label: string
  isChosen: boolean
  onClick: () => void
  children: ReactNode
}

const Swatch = ({ label, isChosen, onClick, children }: SwatchProps) => (
  <button
    type="button"
    title={label}
    aria-label={label}
    aria-pressed={isChosen}
    onClick={onClick}
    className={cn(
      'grid aspect-square place-items-center overflow-hidden rounded-lg bg-muted text-muted-foreground transition hover:brightness-115 [&_.lucide]:size-5',
      isChosen && 'ring-2 ring-primary ring-offset-2 ring-offset-surface-raised',
    )}
  >
    {children}
  </button>
)

const Blurred = ({ className }: { className: string }) => (
  <span
    className={cn('size-3/5 rounded-md bg-linear-to-br from-hue-sky via-hue-violet to-hue-orange', className)}
  />
)

function StoredPicture({ image }: { image: CustomBackgroundImage }) {
  const picture = useRef<HTMLImageElement>(null)
  useEffect(() => {
    const url = URL.createObjectURL(image.blob)
    if (picture.current) picture.current.src = url
    return () => URL.revokeObjectURL(url)
  }, [image])
  return <img ref={picture} alt="" className="size-full object-cover" />
}

function Preview() {
  const { localVideoTrack: track } = useJamBackgroundEffects()
  const video = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    const element = video.current
    if (!track || !element) return undefined
    track.attach(element)
    return () => void track.detach(element)
  }, [track])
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
