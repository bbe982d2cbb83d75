/*
 * Renders its children as a small, faint third-level heading.
 */
import type { ReactNode } from 'react'

export const ThreadListHeading = ({ children }: { children: ReactNode }) => (
  <h3 className="mt-2 px-2 py-1 text-xs font-semibold text-faint-foreground">{children}</h3>
)
