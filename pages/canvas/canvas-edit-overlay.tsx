import { Kbd } from '@/ui/kbd'

/** Clicks go through it to the canvas. */
export const CanvasEditOverlay = () => (
  <p className="pointer-events-none absolute bottom-4 left-1/2 flex -translate-x-1/2 items-center gap-1.5 rounded-full border bg-surface-raised px-3 py-1.5 text-sm whitespace-nowrap shadow-raised">
    Click anything to select it <span aria-hidden>·</span>
    <span>
      <Kbd>Esc</Kbd> to exit
    </span>
  </p>
)
