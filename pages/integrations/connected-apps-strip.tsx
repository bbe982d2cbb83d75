/** The apps that the user's agents can use, as far as they fit into one row. */
import { ArrowRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { Skeleton } from '@/ui/skeleton'
import { useWidth } from '@/ui/use-width'
import { IntegrationLogo, IntegrationSectionHeading } from './integration-logo'

/**
 * What a chip needs, whether a connection or a tool server stands behind it. `key` must be unique
 * within the strip, as React tells both chips and avatars apart by it.
 */
export interface ConnectedApp {
  key: string
  name: string
  logo: string | undefined
  fallback: ReactNode
  onOpen: () => void
}

/**
 * Used for counting the columns and again in the grid's own template, so the two agree on how
 * narrow a chip may get.
 */
const CONNECTED_CHIP_MIN_WIDTH = 176
const CONNECTED_CHIP_GAP = 12
/**
 * Taken until the width is known, so the first render already has chips.
 */
const COLUMNS_BEFORE_MEASURING = 6

/**
 * A row of n chips has only n − 1 gaps, so one gap is added to the width before dividing. At 740
 * pixels, (740 + 12) / 188 gives 4; at 739 it gives 3. Even a width of 0 leaves one column.
 */
export const connectedColumns = (width: number): number =>
  Math.max(1, Math.floor((width + CONNECTED_CHIP_GAP) / (CONNECTED_CHIP_MIN_WIDTH + CONNECTED_CHIP_GAP)))

const pillClass =
  'flex min-h-8 items-center gap-2 rounded-full border border-border px-3 text-sm font-medium text-muted-foreground transition-colors hover:bg-hover hover:text-foreground'

const ConnectedAppAvatar = ({ logo, fallback }: Pick<ConnectedApp, 'logo' | 'fallback'>) => (
  <IntegrationLogo
    src={logo}
    fallback={fallback}
    size="sm"
    className="rounded-full border-0 ring-1 ring-border"
  />
)

const ConnectedAppChip = ({ name, logo, fallback, onOpen }: ConnectedApp) => (
  <button
    type="button"
    title={name}
    onClick={onOpen}
    className="flex min-w-0 items-center gap-2.5 rounded-lg border border-border bg-surface-raised p-2 text-left transition-colors hover:bg-hover"
  >
    <IntegrationLogo size="sm" src={logo} fallback={fallback} />
    <span className="truncate font-medium">{name}</span>
  </button>
)

interface ConnectedAppsStripProps {
  /** All of them have been read. */
  isKnown: boolean
  /**
   * The order matters: the chips are taken from the front, the small avatars beside "View all"
   * from the last four. In a short list an app can appear in both.
   */
  apps: readonly ConnectedApp[]
  /** How many people wait for access. */
  requestCount: number
  /**
   * Called by the requests pill as well as by "View all".
   */
  onViewAll: () => void
}

/**
 * Until `isKnown`, no count is shown and an empty list stays silent, because a number or "No apps
 * connected yet" could still turn out wrong. Chips that are already there are shown anyway.
 */
export function ConnectedAppsStrip({ isKnown, apps, requestCount, onViewAll }: ConnectedAppsStripProps) {
  const { ref, width } = useWidth()
  const columns = width === undefined ? COLUMNS_BEFORE_MEASURING : connectedColumns(width)
  // The grid gets as many columns as there are chips here. With 3 apps and room for 5, it has 3
  // columns placed at the start instead of stretched over the row.
  const shown = apps.slice(0, columns)
  return (
    <section ref={ref}>
      <header className="mb-2 flex flex-wrap items-center gap-3">
        <IntegrationSectionHeading
          title="Connected"
          count={isKnown && apps.length > 0 ? apps.length : undefined}
          className="mb-0"
        />
        {requestCount > 0 && (
          <button type="button" onClick={onViewAll} className={pillClass}>
            <span aria-hidden className="size-1.5 rounded-full bg-warning" />
            {requestCount === 1 ? '1 request' : `${requestCount} requests`}
          </button>
        )}
        <button
          type="button"
          aria-label="View all connected apps"
          onClick={onViewAll}
          className={`group ml-auto ${pillClass} ${apps.length > 0 ? 'py-0.75 pl-0.75' : ''}`}
        >
          {apps.length > 0 && (
            <span className="flex -space-x-2">
              {apps.slice(-4).map(({ key, logo, fallback }) => (
                <ConnectedAppAvatar key={key} {...{ logo, fallback }} />
              ))}
            </span>
          )}
          View all
          <ArrowRight aria-hidden className="size-3.5 transition-transform group-hover:translate-x-0.5" />
        </button>
      </header>
      {apps.length === 0 ? (
        // The page says above what could not be read.
        isKnown && <p className="text-muted-foreground">No apps connected yet.</p>
      ) : (
        // Each as wide as its name, where there is room.
        <div
          className={cn('grid gap-3', shown.length < columns && 'justify-start')}
          style={{
            gridTemplateColumns: `repeat(${shown.length}, minmax(min(100%, ${CONNECTED_CHIP_MIN_WIDTH}px), auto))`,
          }}
        >
          {shown.map((app) => (
            <ConnectedAppChip {...app} key={app.key} />
          ))}
        </div>
      )}
    </section>
  )
}

/**
 * Roughly the outline of the header and one row of chips. It is hidden from screen readers, since
 * it has nothing to say.
 */
export const ConnectedAppsSkeleton = () => (
  <div aria-hidden className="flex flex-col gap-2">
    <div className="flex h-10 items-center justify-between">
      <Skeleton className="h-4 w-24" />
      <Skeleton className="h-8 w-28 rounded-full" />
    </div>
    <Skeleton className="h-12.5 w-full" />
  </div>
)
