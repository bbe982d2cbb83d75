/*
 * Keeps the short messages of a canvas for a while and draws them over it. A message goes in
 * through pushBanner, is cut to length and gets its lifetime from useFleeting; the component only
 * draws the list that the hook gives back.
 */
import { useCallback } from 'react'
import { useFleeting } from '@/core/use-fleeting'
import { cn } from '@/ui/cn'

interface Banner {
  kind: string
  message: string
}

const LIFETIME_MS = 4500
const LONGEST_MESSAGE = 300
const MOST_BANNERS = 3

export type PushBanner = (kind: string, message: string) => void

/** What a canvas tells in a few words. The newest come last, and each goes by itself. */
export function useCanvasBanners() {
  const [banners, show] = useFleeting<Banner>(LIFETIME_MS)
  const pushBanner = useCallback<PushBanner>(
    (kind, message) => show({ kind, message: message.slice(0, LONGEST_MESSAGE) }),
    [show],
  )
  // Cut when read, not when pushed: of five that are still alive, the last three are shown.
  return { banners: banners.slice(-MOST_BANNERS), pushBanner }
}

/**
 * A kind that isn't listed keeps the plain border. The component asks for own keys only, so
 * "constructor" finds nothing here.
 */
const tones: Readonly<Record<string, string>> = {
  error: 'border-danger/30 text-danger',
  success: 'border-success/30 text-success',
}

/**
 * Lets the pointer through, so a banner doesn't block clicks on the canvas below it.
 */
export const CanvasBanners = ({ banners }: Pick<ReturnType<typeof useCanvasBanners>, 'banners'>) => (
  <output className="pointer-events-none absolute inset-x-0 top-3 z-10 flex flex-col items-center gap-2 px-4">
    {banners.map(({ id, kind, message }) => (
      <p
        key={id}
        className={cn(
          'max-w-120 rounded-lg border border-border bg-surface-raised px-3 py-1.5 text-sm wrap-anywhere shadow-raised',
          Object.hasOwn(tones, kind) && tones[kind],
        )}
      >
        {message}
      </p>
    ))}
  </output>
)
