import type { ReactNode } from 'react'
import { pagePaddingClass } from '@/ui/page-layout'

interface NoticeCardProps {
  title: string
  description?: ReactNode
  /** What can be done about it. */
  footer?: ReactNode
  children: ReactNode
}

/** All that a page shows to which another site has sent the user. */
export const NoticeCard = ({ title, description, footer, children }: NoticeCardProps) => (
  <div className={pagePaddingClass}>
    <section className="mx-auto mt-[8vh] max-w-110 rounded-xl border border-border bg-surface-raised p-5 shadow-raised">
      <h1 className="text-md font-semibold">{title}</h1>
      {description && <p className="mt-0.5 text-muted-foreground">{description}</p>}
      <div className="mt-3 flex flex-col gap-2 empty:hidden">{children}</div>
      {footer && <footer className="mt-5 flex justify-end gap-2">{footer}</footer>}
    </section>
  </div>
)
