import type { ReactNode } from 'react'

/** What a section of the project's settings is about. */
export const SectionHeader = ({ title, children }: { title: string; children?: ReactNode }) => (
  <header>
    <h2 className="text-md font-semibold">{title}</h2>
    {children && <p className="mt-0.5 text-muted-foreground">{children}</p>}
  </header>
)
