/*
 * Draws values as bars on a scale that runs from nothing to the highest value, with lines for the
 * axis and a few labels below. The index of the active bar is the one piece of state: pointer and
 * keys both set it, and leaving the bars or losing focus clears it. That bar shows a tip; with
 * none active, the highest bar carries its figure instead. The drawing is hidden from screen
 * readers, which get the summary, a table of the same figures and an announcement for each step by
 * key.
 */
import { type KeyboardEvent, useState } from 'react'
import { announce } from '@/ui/announce'
import { cn } from '@/ui/cn'
import { usageAxisTicks } from './usage-figures'

interface BarItem {
  /**
   * Labels may repeat, so the keys of the rendered elements add the position.
   */
  label: string
  value: number
  /** A second line of the tip. */
  note?: string
}

interface UsageBarChartProps {
  items: readonly BarItem[]
  format: (value: number) => string
  emptyText: string
  /** What the chart shows, for who can't see it. */
  summary: string
}

/**
 * Each entry turns the present position into the next, given the last one. The arrows stop at the
 * ends and do not wrap: with seven bars, ArrowRight at 6 stays at 6.
 */
const STEPS: Readonly<Record<string, (at: number, last: number) => number>> = {
  ArrowLeft: (at) => Math.max(0, at - 1),
  ArrowRight: (at, last) => Math.min(last, at + 1),
  Home: () => 0,
  End: (_, last) => last,
}

/** Keeps what stands above a bar within the chart. */
const sideClass = (place: number, count: number): string => {
  // The outer fifths align with the edge of their bar and the rest is centred. Of ten bars, 0 and
  // 1 extend to the right, 8 and 9 to the left.
  if (place < count / 5) return 'left-0'
  return place >= (count * 4) / 5 ? 'right-0' : 'left-1/2 -translate-x-1/2'
}

/** One bar for each item. Pointing at a bar, or the arrow keys, tell its figures. */
export function UsageBarChart({ items, format, emptyText, summary }: UsageBarChartProps) {
  // Undefined means that no bar is active. The first bar is 0, so this must be compared with
  // undefined and not tested for truth.
  const [active, setActive] = useState<number>()
  // This return has to follow the hook, since React needs the same hooks at each render. Below it
  // there is at least one bar.
  if (items.length === 0) return <p className="px-4 py-12 text-center text-muted-foreground">{emptyText}</p>

  // The floor of 1 avoids a division by zero when all values are 0; the bars then have no height.
  const maximum = Math.max(1, ...items.map(({ value }) => value))
  // Of several equal peaks the first gets the figure. When all values are 0 none equals the
  // maximum of 1, so there is no peak and no figure.
  const peak = items.findIndex(({ value }) => value === maximum)
  // This leaves at most five labels: 30 bars give a step of 6 and labels at 0, 6, 12, 18 and 24.
  const labelStep = Math.max(1, Math.ceil(items.length / 5))
  const heightOf = (value: number) => `${(value / maximum) * 100}%`

  const press = (event: KeyboardEvent) => {
    const step = STEPS[event.key]
    // Other keys keep their usual effect, so Tab still leaves the chart.
    if (!step) return
    // Otherwise the arrows, Home and End would scroll the page as well.
    event.preventDefault()
    // With no bar active, the walk starts just outside: ArrowRight goes from -1 to 0, ArrowLeft
    // from the number of bars to the last one.
    const next = step(active ?? (event.key === 'ArrowLeft' ? items.length : -1), items.length - 1)
    setActive(next)
    const { label, value, note } = items[next]!
    // The visible tip is hidden from screen readers, so its content is spoken here. A missing note
    // is dropped and leaves no stray comma.
    announce([label, format(value), note].filter(Boolean).join(', '))
  }

  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- the keys walk through the bars
    <figure
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- see above
      tabIndex={0}
      aria-label={summary}
      onKeyDown={press}
      onBlur={() => setActive(undefined)}
      className="relative rounded-lg px-4 pt-9 pb-3 focus-visible:-outline-offset-2"
    >
      <div aria-hidden className="relative ml-12 h-44">
        {usageAxisTicks(maximum).map((tick) => (
          <div key={tick} className="absolute inset-x-0 border-t" style={{ bottom: heightOf(tick) }}>
            <span className="absolute right-full -translate-y-1/2 pr-2 text-2xs text-faint-foreground tabular-nums">
              {format(tick)}
            </span>
          </div>
        ))}
        <div
          className="absolute inset-0 flex items-end gap-px sm:gap-0.5"
          onPointerLeave={() => setActive(undefined)}
        >
          {items.map(({ label, value, note }, place) => (
            <div
              key={`${label}-${place}`}
              onPointerEnter={() => setActive(place)}
              className="relative flex h-full min-w-0 flex-1 items-end"
            >
              <div
                className={cn('w-full rounded-t-xs bg-primary', place === active && 'opacity-60')}
                style={{ height: heightOf(value) }}
              />
              {place === active ? (
                <div
                  className={cn(
                    'pointer-events-none absolute z-1 mb-1.5 rounded-md bg-foreground px-2 py-1 text-xs whitespace-nowrap text-background tabular-nums',
                    sideClass(place, items.length),
                  )}
                  style={{ bottom: heightOf(value) }}
                >
                  <p className="font-medium">
                    {label} · {format(value)}
                  </p>
                  {note && <p className="opacity-70">{note}</p>}
                </div>
              ) : (
                place === peak &&
                active === undefined && (
                  <span
                    className={cn(
                      'absolute mb-1 text-2xs font-medium tabular-nums',
                      sideClass(place, items.length),
                    )}
                    style={{ bottom: heightOf(value) }}
                  >
                    {format(value)}
                  </span>
                )
              )}
            </div>
          ))}
        </div>
      </div>
      <div aria-hidden className="mt-1.5 ml-12 flex h-4 gap-px text-2xs text-faint-foreground sm:gap-0.5">
        {items.map(({ label }, place) => (
          <span key={`${label}-${place}`} className="min-w-0 flex-1 whitespace-nowrap">
            {place % labelStep === 0 && label}
          </span>
        ))}
      </div>
      <table className="sr-only">
        <caption>{summary}</caption>
        <tbody>
          {items.map(({ label, value }, place) => (
            <tr key={`${label}-${place}`}>
              <th scope="row">{label}</th>
              <td>{format(value)}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </figure>
  )
}
