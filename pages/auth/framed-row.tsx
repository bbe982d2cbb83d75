import type { ReactNode } from 'react'

interface FramedRowProps {
  icon: ReactNode
  title: string
  hint: string
  /** What there is to do with it. */
  action?: ReactNode
}

/** One thing in a list of the sign-in pages, such as a workspace that the user may join. */
export const FramedRow = ({ icon, title, hint, action }: FramedRowProps) => (
  <fieldset
    aria-label={title}
    className="flex min-h-12 min-w-0 items-center gap-3 rounded-lg border border-border-strong px-3 py-2"
  >
    <span className="text-muted-foreground">{icon}</span>
    <div className="min-w-0 flex-1">
      <p className="truncate font-medium">{title}</p>
      <p className="truncate text-sm text-muted-foreground">{hint}</p>
    </div>
    {action}
  </fieldset>
)
