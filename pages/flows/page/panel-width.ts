interface PanelWidths {
  min: number
  max: number
  usual: number
}

/** Reads a stored width. What isn't a number has never been one. */
export const panelWidthParser =
  ({ min, max, usual }: PanelWidths) =>
  (stored: string | null): number => {
    const width = stored?.trim() ? Number(stored) : Number.NaN
    return Number.isFinite(width) ? Math.min(max, Math.max(min, width)) : usual
  }
