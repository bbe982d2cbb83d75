import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

interface CanvasStatusMessageProps {
  icon: ReactNode
  className?: string
  children: string
}

/** Fills the canvas's place until there is one. */
export const CanvasStatusMessage = ({ icon, className, children }: CanvasStatusMessageProps) => (
  <output
    className={cn(
      'flex size-full min-h-0 flex-1 flex-col items-center justify-center gap-3 p-6 text-center text-balance text-muted-foreground',
      '[&_.lucide]:size-6 [&_.lucide]:stroke-[1.5]',
      className,
    )}
  >
    {icon}
    {children}
  </output>
)
