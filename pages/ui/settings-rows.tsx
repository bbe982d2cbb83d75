/** The pieces of which settings are laid out, on their page and in dialogs. */
import { Check } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { Button } from './button'
import { cn } from './cn'
import { Tab, TabList, Tabs } from './tabs'
import { FailureLine } from './states'

export const SettingsSectionStack = (props: ComponentProps<'div'>) => (
  <div {...props} className="flex flex-col gap-[2rem]" />
)

interface SettingsSectionProps {
  title: string
  description?: ReactNode
  action?: ReactNode
  /** One step below the heading that the section stands under. */
  heading?: 'h2' | 'h3'
  children: ReactNode
}

export const SettingsSection = ({
  title,
  description,
  action,
  heading: Heading = 'h2',
  children,
}: SettingsSectionProps) => (
  <section className="flex flex-col gap-2">
    <header className="flex flex-wrap items-end justify-between gap-2">
      <div>
        <Heading className="text-sm font-semibold">{title}</Heading>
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

/** A value that is only read, in the place of a control. */
export const SettingsValueText = ({ children }: { children: ReactNode }) => (
  <p className="truncate text-muted-foreground">{children}</p>
)

interface SettingsSegmentedTabsProps<Value extends string> {
  value: Value
  onChange: (value: Value) => void
  options: readonly { value: Value; label: string; count?: number }[]
  label: string
}

export const SettingsSegmentedTabs = <Value extends string>({
  value,
  onChange,
  options,
  label,
}: SettingsSegmentedTabsProps<Value>) => (
  <Tabs value={value} onValueChange={onChange} className="max-w-full">
    <TabList
      label={label}
      className="max-w-full gap-0.5 self-start overflow-x-auto rounded-lg bg-selected p-0.5"
    >
      {options.map((option) => (
        <Tab
          key={option.value}
          value={option.value}
          className="h-6 rounded-md focus-visible:-outline-offset-2 data-[state=active]:bg-surface-raised data-[state=active]:shadow-raised"
        >
          {option.label}
          {option.count !== undefined && (
            <span className="text-muted-foreground tabular-nums">{option.count}</span>
          )}
        </Tab>
      ))}
    </TabList>
  </Tabs>
)

interface SettingsNoticeProps {
  icon: ReactNode
  title: ReactNode
  text?: ReactNode
  action?: ReactNode
}

export const SettingsNotice = ({ icon, title, text, action }: SettingsNoticeProps) => (
  <div className="flex flex-wrap items-center gap-3 rounded-lg bg-muted px-3 py-2.5">
    <span className="text-muted-foreground">{icon}</span>
    <div className="min-w-40 flex-1">
      <p className="font-medium">{title}</p>
      {text && <p className="text-sm text-muted-foreground">{text}</p>}
    </div>
    {action}
  </div>
)

export const SettingsChip = ({ title, children }: { title?: string; children: ReactNode }) => (
  <span
    title={title}
    className="inline-block max-w-36 truncate rounded-full bg-selected px-2 text-xs/5 text-muted-foreground"
  >
    {children}
  </span>
)

export const SettingsStatGrid = ({ children }: { children: ReactNode }) => (
  <dl className="grid divide-y sm:grid-cols-3 sm:divide-x sm:divide-y-0">{children}</dl>
)

export const SettingsStatTile = ({
  label,
  value,
  hint,
}: {
  label: string
  value: ReactNode
  hint?: ReactNode
}) => (
  <div className="px-4 py-3">
    <dt className="text-sm text-muted-foreground">{label}</dt>
    <dd className="text-xl font-semibold tabular-nums">{value}</dd>
    {hint && <dd className="text-xs text-muted-foreground">{hint}</dd>}
  </div>
)

/** Of a table in a card, which scrolls sideways where it is narrower. */
export const settingsTableClass = cn(
  'w-full min-w-[40rem] table-fixed text-left',
  '[&_th]:h-9 [&_th]:text-xs [&_th]:font-medium [&_th]:text-muted-foreground [&_tr]:border-b [&_tbody_tr:last-child]:border-b-0',
  '[&_td]:h-[3.25rem] [&_:is(td,th)]:px-2 [&_:is(td,th):first-child]:pl-4 [&_:is(td,th):last-child]:pr-4',
  // What can be done with a row stays in reach.
  '[&_:is(td,th):last-child]:sticky [&_:is(td,th):last-child]:right-0 [&_:is(td,th):last-child]:bg-surface-raised',
)

interface SettingsTableProps {
  /** The class of each column's heading. One with `*:sr-only` is only read out. */
  columns: Readonly<Record<string, string>>
  className?: string
  /** Said below the headings, where there are no rows. */
  nothing?: string | false
  /** The rows. */
  children: ReactNode
}

export const SettingsTable = ({ columns, className, nothing, children }: SettingsTableProps) => (
  <SettingsCard className="@container overflow-x-auto">
    <table className={cn(settingsTableClass, className)}>
      <thead>
        <tr>
          {Object.entries(columns).map(([heading, headingClass]) => (
            <th key={heading} className={headingClass}>
              <span>{heading}</span>
            </th>
          ))}
        </tr>
      </thead>
      <tbody>{children}</tbody>
    </table>
    {nothing && <p className="px-4 py-10 text-center text-muted-foreground">{nothing}</p>}
  </SettingsCard>
)

/** Of a row that leads somewhere. It lights up to its end, where what can be done with it covers what scrolls below. */
export const settingsLinkRowClass =
  'relative hover:bg-hover [&:hover>:last-child]:bg-[linear-gradient(var(--hover),var(--hover))]'

export type SaveStatus = 'idle' | 'saving' | 'saved'

interface SettingsSaveBarProps {
  status: SaveStatus
  canSave: boolean
  /** Why the last save failed; it takes the hint's place. */
  error?: string | null
  hint?: string
  className?: string
  onSave: () => void
}

export const SettingsSaveBar = ({
  status,
  canSave,
  error,
  hint,
  className,
  onSave,
}: SettingsSaveBarProps) => (
  <div className={cn('flex items-center justify-end gap-3', className)}>
    {error ? (
      <FailureLine className="min-w-0">{error}</FailureLine>
    ) : (
      hint && <p className="min-w-0 text-xs text-muted-foreground">{hint}</p>
    )}
    <Button
      variant={status === 'saved' ? 'secondary' : 'primary'}
      icon={status === 'saved' && <Check />}
      busy={status === 'saving'}
      disabled={!canSave && status !== 'saving'}
      onClick={onSave}
    >
      {{ idle: 'Save changes', saving: 'Saving...', saved: 'Saved' }[status]}
    </Button>
  </div>
)
