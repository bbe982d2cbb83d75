/*
 * Draws a page's title with an optional description, and beside it the actions, which wrap below
 * once the title's column can't keep its 16rem; what is not given leaves no empty element behind.
 */
import type { ReactNode } from 'react'

interface PageHeaderProps {
  title: string
  description?: ReactNode
  actions?: ReactNode
}

export function PageHeader({ title, description, actions }: PageHeaderProps) {
  return (
    <header className="flex flex-wrap items-start gap-x-6 gap-y-3">
      <div className="min-w-[min(16rem,100%)] flex-1">
        <h1 className="text-xl font-semibold tracking-tight">{title}</h1>
        {description && <p className="mt-0.5 text-sm text-muted-foreground">{description}</p>}
      </div>
      {actions && (
        // A field has the whole row where it stands below the title.
        <div className="flex shrink-0 flex-wrap items-center gap-2 max-lg:has-[input]:w-full">{actions}</div>
      )}
    </header>
  )
}
