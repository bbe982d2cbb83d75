/*
 * Draws a service's logo in a tile of one of four sizes, with an icon in its place when there is
 * no usable image, and a small section heading with an optional count. Which image failed is kept
 * in the state of each logo, so one broken address doesn't affect the others.
 */
import { Puzzle } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { cn } from '@/ui/cn'

const SIZES = {
  xs: 'size-6 rounded-sm p-1',
  sm: 'size-8 rounded-sm p-1.5',
  md: 'size-10 rounded-md p-2',
  lg: 'size-12 rounded-lg p-2.5',
}

interface IntegrationLogoProps {
  src?: string | null | undefined
  size?: keyof typeof SIZES
  /** Stands in for a logo, also for one that doesn't load. */
  fallback?: ReactNode
  className?: string
}

/** A service by its logo, which is drawn for a white ground. */
export function IntegrationLogo({
  src,
  size = 'md',
  fallback = <Puzzle />,
  className,
}: IntegrationLogoProps) {
  // Keeps the address that failed rather than a yes or no, so a new `src` gets its own attempt:
  // after 'a.png' fails, 'b.png' is still drawn.
  const [failedSrc, setFailedSrc] = useState<string>()
  if (src && src !== failedSrc) {
    return (
      <span className={cn('inline-flex shrink-0 border border-border bg-white', SIZES[size], className)}>
        <img src={src} alt="" onError={() => setFailedSrc(src)} className="size-full object-contain" />
      </span>
    )
  }
  return (
    <span
      aria-hidden
      className={cn(
        'inline-grid shrink-0 place-items-center border border-border bg-muted text-muted-foreground',
        SIZES[size],
        'p-0',
        className,
      )}
    >
      {fallback}
    </span>
  )
}

interface IntegrationSectionHeadingProps {
  title: string
  /**
   * Zero is still shown as a count; only undefined leaves the badge out.
   */
  count?: number | undefined
  className?: string
}

export const IntegrationSectionHeading = ({ title, count, className }: IntegrationSectionHeadingProps) => (
  <h2 className={cn('mb-2 flex items-center gap-2 text-sm font-medium text-muted-foreground', className)}>
    {title}
    {count !== undefined && (
      <span className="rounded-full bg-selected px-1.5 text-xs leading-5 tabular-nums">{count}</span>
    )}
  </h2>
)
