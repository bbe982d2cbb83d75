/*
 * Shows the colours and text sizes of the theme. Two lists of names are turned into CSS variables
 * when the chapter renders, so the samples follow whatever theme is set on the page.
 */
import { Chapter, Specimen } from './specimen'

/**
 * Names of CSS variables without the two dashes: "surface-main" is painted with
 * `var(--surface-main)`. They serve as React keys too, so each may stand here once. Five fill the
 * row of `md:grid-cols-5`; a sixth would wrap.
 */
const surfaces = ['surface-chrome', 'background', 'surface-main', 'surface-raised', 'surface-sunken']
const hues = [
  'red',
  'orange',
  'amber',
  'lime',
  'green',
  'teal',
  'cyan',
  'sky',
  'blue',
  'indigo',
  'violet',
  'purple',
  'fuchsia',
  'pink',
  'slate',
]

/**
 * Colours made from a name go into `style`, since Tailwind only generates classes it finds written
 * out in the source. "teal" gives text in `var(--hue-teal)` on a background with 10 % of the same
 * colour.
 */
export function Look() {
  return (
    <Chapter title="Look">
      <Specimen name="surfaces, ink">
        <div className="grid w-full grid-cols-2 overflow-hidden rounded-lg border border-border md:grid-cols-5">
          {surfaces.map((surface) => (
            <div key={surface} className="p-3" style={{ background: `var(--${surface})` }}>
              <p className="font-medium">{surface}</p>
              <p className="text-muted-foreground">muted ink</p>
              <p className="text-faint-foreground">faint ink</p>
              <p className="text-primary">primary</p>
            </div>
          ))}
        </div>
      </Specimen>
      <Specimen name="hue-…">
        {hues.map((hue) => (
          <span
            key={hue}
            className="rounded-md px-2 py-1 text-sm font-medium"
            style={{
              color: `var(--hue-${hue})`,
              background: `color-mix(in srgb, var(--hue-${hue}) 10%, transparent)`,
            }}
          >
            {hue}
          </span>
        ))}
      </Specimen>
      <Specimen name="text-…">
        <div className="flex flex-wrap items-baseline gap-4">
          <span className="text-2xs">2xs marks</span>
          <span className="text-xs">xs meta</span>
          <span className="text-sm">sm controls</span>
          <span className="text-base">base interface</span>
          <span className="text-md">md reading</span>
          <span className="text-lg font-semibold">lg</span>
          <span className="text-xl font-semibold">xl</span>
          <span className="text-2xl font-semibold">2xl</span>
          <span className="font-mono text-sm">mono src/totals.ts</span>
        </div>
      </Specimen>
    </Chapter>
  )
}
