import type { ComponentProps, ReactNode } from 'react'
import { SidebarSectionHeading } from '@/ui/sidebar-section-heading'

type SidebarSectionProps = ComponentProps<typeof SidebarSectionHeading> & { children: ReactNode }

/** A part of the sidebar with rows of one kind, which its heading folds away. */
export function SidebarSection({ children, ...heading }: SidebarSectionProps) {
  return (
    <section aria-label={heading.title}>
      <SidebarSectionHeading {...heading} />
      {heading.open && <div className="flex flex-col gap-px">{children}</div>}
    </section>
  )
}
