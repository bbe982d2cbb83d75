import type { ReactNode } from 'react'

/** Fills the canvas's place until there is one. */
export const CanvasStatusMessage = ({ icon, children }: { icon: ReactNode; children: string }) => (
  <output className="flex size-full min-h-0 flex-1 flex-col items-center justify-center gap-3 p-6 text-center text-balance text-muted-foreground [&_.lucide]:size-6 [&_.lucide]:stroke-[1.5]">
    {icon}
    {children}
  </output>
)
