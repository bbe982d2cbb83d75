/*
 * Shows a picture inside a button, with the caller's actions over its corner, and opens the same
 * source large in a dialog on a click. Until the picture has loaded, the button keeps a fixed room
 * and the picture stays invisible. Either the load event or a check on mount ends that state. The
 * dialog exists only while the preview's own state says open, and closing it just resets that
 * state.
 */
import { Dialog } from 'radix-ui'
import { type DragEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { cn } from '@/ui/cn'
import { ForeignPicture } from '@/ui/foreign-picture'

/** One picture over the whole window. A click beside it or Escape closes it. */
function ImageLightbox({ src, alt, onClose }: { src: string; alt: string; onClose: () => void }) {
  // The dialog is mounted open and stays so until the parent removes it, so a change can only mean
  // closing and its argument is ignored.
  return (
    <Dialog.Root open onOpenChange={onClose}>
      <Dialog.Portal>
        <Dialog.Overlay className="veil" />
        <Dialog.Content
          aria-describedby={undefined}
          className="floating fixed top-1/2 left-1/2 -translate-1/2 outline-none"
        >
          <Dialog.Title className="sr-only">{alt}</Dialog.Title>
          <ForeignPicture
            src={src}
            alt={alt}
            className="max-h-[90vh] max-w-[90vw] rounded-lg object-contain"
          />
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

interface ImagePreviewProps {
  src: string
  alt: string
  /**
   * A failure doesn't count as loaded: the empty room stays until the caller shows something else.
   */
  onError?: () => void
  /**
   * Concerns the whole frame. The picture itself is never draggable, or the browser would start a
   * drag of its own from it.
   */
  draggable?: boolean
  onDragStart?: ((event: DragEvent) => void) | undefined
  actions: ReactNode
}

export function ImagePreview({
  src,
  alt,
  onError,
  draggable = false,
  onDragStart,
  actions,
}: ImagePreviewProps) {
  const [isOpen, setIsOpen] = useState(false)
  const [isLoaded, setIsLoaded] = useState(false)
  const image = useRef<HTMLImageElement>(null)
  // One that was on the page before has its size at once.
  useLayoutEffect(() => {
    // The height is 0 until the picture's size is known. A layout effect runs before the browser
    // paints, so a picture that is there already doesn't flash its placeholder.
    if (image.current!.naturalHeight > 0) setIsLoaded(true)
  }, [])
  return (
    <div
      className="group/attachment relative w-fit max-w-full"
      draggable={draggable}
      onDragStart={onDragStart}
    >
      <button
        type="button"
        aria-label={`Open ${alt}`}
        onClick={() => setIsOpen(true)}
        // Room for a usual picture: the text below moves little when it comes.
        className={cn(
          'block max-w-full overflow-hidden rounded-lg border border-border',
          !isLoaded && 'box-content h-56 w-74 bg-muted',
        )}
      >
        <ForeignPicture
          ref={image}
          src={src}
          alt={alt}
          draggable={false}
          referrerPolicy="no-referrer"
          onLoad={() => setIsLoaded(true)}
          onError={onError}
          className={cn('max-h-56 max-w-full object-contain', !isLoaded && 'invisible')}
        />
      </button>
      <div className="absolute top-1.5 right-1.5 flex gap-0.5 rounded-lg bg-surface-raised p-0.5 opacity-0 shadow-raised group-focus-within/attachment:opacity-100 group-hover/attachment:opacity-100 pointer-coarse:opacity-100">
        {actions}
      </div>
      {isOpen && <ImageLightbox src={src} alt={alt} onClose={() => setIsOpen(false)} />}
    </div>
  )
}
