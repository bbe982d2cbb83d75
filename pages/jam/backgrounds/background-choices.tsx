/** Everything that can stand behind the user's own picture in a call. */
import type { BackgroundSelection } from '@host/bridge-records'
import { Ban, ImagePlus } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import { cn } from '@/ui/cn'
import { backgroundPresetGroups } from './background-presets'
import { backgroundSelectionKey, NO_BACKGROUND } from './background-selection'

interface OwnImage {
  id: string
  name: string
  blob: Blob
}

interface BackgroundChoicesProps {
  selection: BackgroundSelection
  ownImages: readonly OwnImage[]
  /** Lays out the choices of a group. */
  groupClass: string
  /**
   * The mark moves only when the parent passes the new `selection` back.
   */
  onSelect: (selection: BackgroundSelection) => void
  onUpload: (file: File) => void
}

export function BackgroundChoices({
  selection,
  ownImages,
  groupClass,
  onSelect,
  onUpload,
}: BackgroundChoicesProps) {
  const picker = useRef<HTMLInputElement>(null)
  // Selections are compared by key, since the objects below are made anew on each render and would
  // never be identical.
  const chosen = backgroundSelectionKey(selection)
  // Makes the props that tie a swatch to one selection: whether it is the current one, and a click
  // that selects it.
  const choice = (own: BackgroundSelection) => ({
    isChosen: backgroundSelectionKey(own) === chosen,
    onClick: () => onSelect(own),
  })
  // The key is for the preset groups, which come from a `map`; their labels therefore have to
  // differ.
  const group = (label: string, choices: ReactNode) => (
    <section key={label}>
      <h3 className="mb-2 text-sm font-medium">{label}</h3>
      <div className={groupClass}>{choices}</div>
    </section>
  )
  // "Upload your own" is an action and no selection, so it is never marked as chosen. It clicks
  // the hidden file input, which a `hidden` attribute doesn't prevent.
  return (
    <>
      {group(
        'Blur and personal',
        <>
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
          {ownImages.map((image) => (
            <Swatch key={image.id} label={image.name} {...choice({ kind: 'custom', imageId: image.id })}>
              <OwnPicture image={image} />
            </Swatch>
          ))}
        </>,
      )}
      <input
        ref={picker}
        type="file"
        accept="image/*"
        hidden
        onChange={({ target }) => {
          // Taken out before the input is cleared, because clearing empties its list of files.
          // Without a file, nothing is uploaded.
          const [file] = target.files ?? []
          // Without this, picking the same file again would not fire a change event.
          target.value = ''
          if (file) onUpload(file)
        }}
      />
      {backgroundPresetGroups.map(({ label, presets }) =>
        group(
          label,
          presets.map(({ id, name, url }) => (
            <Swatch key={id} label={name} {...choice({ kind: 'preset', presetId: id })}>
              <img src={url} alt="" loading="lazy" className={pictureClass} />
            </Swatch>
          )),
        ),
      )}
    </>
  )
}

interface SwatchProps {
  label: string
  isChosen: boolean
  onClick: () => void
  children: ReactNode
}

/**
 * The label is both tooltip and accessible name, as the content is just a picture or an icon.
 */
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

const pictureClass = 'size-full object-cover'

/**
 * Shows a blob through an object URL. It is set on the element directly, so no state and no second
 * render are needed.
 */
function OwnPicture({ image }: { image: OwnImage }) {
  const picture = useRef<HTMLImageElement>(null)
  useEffect(() => {
    const url = URL.createObjectURL(image.blob)
    if (picture.current) picture.current.src = url
    // An object URL keeps its blob in memory until it is revoked, so this runs when the image
    // changes or the swatch goes.
    return () => URL.revokeObjectURL(url)
  }, [image])
  return <img ref={picture} alt="" className={pictureClass} />
}

/**
 * A colour gradient as a sample of the effect, not the user's picture. The caller's class sets the
 * strength: 2px for slight, 6px for full.
 */
const Blurred = ({ className }: { className: string }) => (
  <span
    className={cn('size-3/5 rounded-md bg-linear-to-br from-hue-sky via-hue-violet to-hue-orange', className)}
  />
)
