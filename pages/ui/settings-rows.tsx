/** The pieces of which settings are laid out, on their page and in dialogs. */
import type { ReactNode } from 'react'
import { cn } from './cn'

interface SettingsSectionProps {
  title: string
  description?: ReactNode
  action?: ReactNode
  children: ReactNode
}

export const SettingsSection = ({ title, description, action, children }: SettingsSectionProps) => (
  <section className="flex flex-col gap-2">
    <header className="flex flex-wrap items-end justify-between gap-2">
      <div>
        <h3 className="text-sm font-semibold">{title}</h3>
        {description && <p className="text-xs text-muted-foreground">{description}</p>}
      </div>
      {action}
    </header>
    {children}
  </section>
)

export const SettingsCard = ({ className, children }: { className?: string; children: ReactNode }) => (
  <div className={cn('rounded-lg border bg-surface-raised', className)}>{children}</div>
)

interface SettingsRowProps {
  label: ReactNode
  description?: ReactNode
  /** Stands before the label: an icon, an avatar. */
  lead?: ReactNode
  /** The id of the control that the label names. */
  htmlFor?: string
  /** The control takes as much room as a text field needs. */
  wide?: boolean
  children?: ReactNode
}

export const SettingsRow = ({ label, description, lead, htmlFor, wide, children }: SettingsRowProps) => (
  <div className="flex min-h-14 flex-wrap items-center gap-3 border-b px-4 py-2.5 last:border-b-0">
    {lead}
    <div className="min-w-40 flex-1">
      {htmlFor ? (
        <label htmlFor={htmlFor} className="font-medium">
          {label}
        </label>
      ) : (
        <p className="truncate font-medium">{label}</p>
      )}
      {description && <p className="text-sm text-muted-foreground">{description}</p>}
    </div>
    {children && <div className={wide ? 'w-full sm:w-72' : undefined}>{children}</div>}
  </div>
)

export const SettingsRowIcon = ({ className, children }: { className?: string; children: ReactNode }) => (
  <span
    aria-hidden
    className={cn(
      'grid size-8 shrink-0 place-items-center rounded-lg bg-muted text-muted-foreground',
      className,
    )}
  >
    {children}
  </span>
)
