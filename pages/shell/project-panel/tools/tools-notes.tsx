/*
 * Sets a warning apart in a tinted, bordered paragraph, with a triangle icon before the given
 * children.
 */
import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'

export const ToolsWarningNote = ({ children }: { children: ReactNode }) => (
  <p className="flex gap-2 rounded-lg border border-warning/40 bg-warning/5 px-3 py-2 text-sm">
    <TriangleAlert className="mt-0.5 size-3.5 text-warning" />
    {children}
  </p>
)
