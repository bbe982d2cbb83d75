/** The pieces that the screens about one connected app are built from. */
import { ArrowLeft, ChevronRight, X } from 'lucide-react'
import { Dialog, Progress } from 'radix-ui'
import { type ReactNode, useId, useState } from 'react'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { SettingsSection } from '@/ui/settings-rows'
import { Skeleton } from '@/ui/skeleton'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'
import { IntegrationLogo } from './integration-logo'
import './tools-loading-bar.css'

/**
 * Builds a function of the direction, so that one set of variants serves both ways. Going on (1),
 * a view enters from x 24 and the old one leaves to -24; going back (-1), the signs turn round and
 * it enters from -24.
 */
const slide = (distance: number) => (direction: number) => ({ x: distance * direction, opacity: 0 })

/** From one view of a dialog to the next (1) or back (-1). */
export const DIRECTIONAL_SLIDE_VARIANTS = {
  enter: slide(24),
  center: { x: 0, opacity: 1 },
  exit: slide(-24),
}

/** Closes the dialog around it. */
export const AppDetailCloseButton = () => (
  <Dialog.Close asChild>
    <IconButton label="Close">
      <X />
    </IconButton>
  </Dialog.Close>
)

/**
 * The null value tells Radix that the progress is indeterminate, so no percentage is announced.
 * The bar is placed absolutely at the lower edge and needs a positioned parent, which the header
 * of AppDetailHeader is.
 */
export const ToolsLoadingBar = () => (
  <Progress.Root
    value={null}
    aria-label="Loading tools"
    className="absolute inset-x-0 bottom-0 h-0.5 overflow-hidden bg-primary/15"
  >
    <div className="tools-loading-bar h-full bg-primary" />
  </Progress.Root>
)

interface LogoProps {
  logo?: string | null | undefined
  fallback?: ReactNode
}

interface AppDetailHeaderProps extends LogoProps {
  name: string
  subtitle: ReactNode
  actions?: ReactNode
  onBack?: (() => void) | undefined
  loading?: boolean
  /** What went wrong: it stays in sight while the body scrolls. */
  failure?: ReactNode
  /**
   * The scrolling body; it is a flex column, so a child can fill the height or be pushed to the
   * bottom.
   */
  children: ReactNode
}

/** The head of a dialog about one app, and its body, which scrolls. */
export function AppDetailHeader({
  logo,
  fallback,
  name,
  subtitle,
  actions,
  onBack,
  loading = false,
  failure,
  children,
}: AppDetailHeaderProps) {
  // Has to be rendered inside a Radix dialog, because the title, the description and the close
  // button all use its context. The description becomes a div, since the subtitle may hold blocks
  // that the default paragraph could not contain. A failure element that renders nothing is still
  // truthy, so empty:hidden takes away the padding it would leave. The min-h-0 on the body lets it
  // become smaller than its content and scroll.
  return (
    <>
      <header className="relative flex shrink-0 items-center gap-3 border-b border-border px-6 py-4">
        {onBack && (
          <IconButton label="Back" onClick={onBack}>
            <ArrowLeft />
          </IconButton>
        )}
        <IntegrationLogo size="lg" src={logo} fallback={fallback} />
        <div className="min-w-0 flex-1">
          <Dialog.Title className="truncate text-md font-semibold">{name}</Dialog.Title>
          <Dialog.Description asChild>
            <div className="text-sm text-muted-foreground">{subtitle}</div>
          </Dialog.Description>
        </div>
        {actions}
        <AppDetailCloseButton />
        {loading && <ToolsLoadingBar />}
      </header>
      {failure && <div className="shrink-0 px-6 pt-4 text-sm empty:hidden">{failure}</div>}
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto">{children}</div>
    </>
  )
}

interface AppDetailTabsProps {
  tools: ReactNode
  /**
   * Its presence also chooses the layout: with a falsy value there are no tabs at all.
   */
  skills?: ReactNode
  /** Only for whoever may change something. */
  settings: ReactNode
  /** How many people wait for a decision there. */
  requestCount?: number
}

/** What can be seen and done of a connection. */
export function AppDetailTabs({ tools, skills, settings, requestCount = 0 }: AppDetailTabsProps) {
  // Comes before the early return because hooks must run in the same order in every render, also
  // when settings appears or goes away later.
  const [tab, setTab] = useState('tools')
  // Without settings, the tools and skills stand below each other, and the skills get a heading in
  // place of their tab.
  if (!settings)
    return (
      <div className="flex flex-1 flex-col gap-6 px-6 py-4">
        {tools}
        {skills && (
          <SettingsSection heading="h3" title="Skills">
            {skills}
          </SettingsSection>
        )}
      </div>
    )
  // The skills tab is offered only when there are skills, and the badge only for a count above 0,
  // so a 0 is never shown.
  return (
    <Tabs value={tab} onValueChange={setTab} className="flex-1">
      <TabList label="Connection" className="border-b border-border px-6 py-2">
        <Tab value="tools">Tools</Tab>
        {skills && <Tab value="skills">Skills</Tab>}
        <Tab value="settings">
          Settings
          {requestCount > 0 && <Badge>{requestCount}</Badge>}
        </Tab>
      </TabList>
      <TabPanel value="tools" className="flex flex-col px-6 py-4">
        {tools}
      </TabPanel>
      <TabPanel value="skills" className="px-6 py-4">
        {skills}
      </TabPanel>
      <TabPanel value="settings" className="flex flex-col gap-6 px-6 py-4">
        {settings}
      </TabPanel>
    </Tabs>
  )
}

interface AppDetailEmptyStateProps {
  icon: ReactNode
  title: string
  children?: ReactNode
}

/**
 * The automatic margins centre it in the free space when the parent is a flex container, as the
 * body of AppDetailHeader is.
 */
export const AppDetailEmptyState = ({ icon, title, children }: AppDetailEmptyStateProps) => (
  <div className="m-auto flex flex-col items-center px-6 py-14 text-center">
    <span className="mb-3 grid size-10 place-items-center rounded-full bg-muted text-muted-foreground">
      {icon}
    </span>
    <p className="font-medium">{title}</p>
    {children && <div className="mt-1 max-w-sm text-muted-foreground">{children}</div>}
  </div>
)

interface AppListRowProps extends LogoProps {
  title: string
  meta?: ReactNode
  /** Controls that work by themselves. */
  trailing?: ReactNode
  /**
   * Makes the row a button with an arrow; without it the row is plain content.
   */
  onOpen?: (() => void) | undefined
  dimmed?: boolean
  compact?: boolean
}

/**
 * A row that can be pressed anywhere and may still hold controls of its own. The button's after
 * layer covers the whole row, because the outer div is its nearest positioned ancestor. The
 * trailing part is positioned too and comes later, so it lies above that layer and gets its own
 * clicks. Making the button relative would shrink the layer to the button, and taking relative off
 * the trailing part would put its controls underneath.
 */
export function AppListRow({
  logo,
  fallback,
  title,
  meta,
  trailing,
  onOpen,
  dimmed = false,
  compact = false,
}: AppListRowProps) {
  // Built once, as the button and the plain div show the same thing. It uses spans because a
  // button may contain only phrasing content.
  const content = (
    <>
      <IntegrationLogo
        src={logo}
        fallback={fallback}
        size={compact ? 'sm' : 'md'}
        className={cn(dimmed && 'opacity-50 grayscale')}
      />
      <span className="min-w-0 flex-1">
        <span className={cn('block truncate font-medium', dimmed && 'text-muted-foreground')}>{title}</span>
        {meta && (
          <span className="flex min-w-0 items-center gap-1.5 truncate text-sm text-muted-foreground">
            {meta}
          </span>
        )}
      </span>
    </>
  )
  const contentClass = 'flex min-w-0 flex-1 items-center gap-3 text-left'
  return (
    <div
      className={cn(
        'relative flex items-center gap-3',
        compact ? 'rounded-lg p-2' : 'px-6 py-3',
        onOpen && 'hover:bg-hover',
      )}
    >
      {onOpen ? (
        <button
          type="button"
          onClick={onOpen}
          className={cn(contentClass, 'rounded-md after:absolute after:inset-0')}
        >
          {content}
        </button>
      ) : (
        <div className={contentClass}>{content}</div>
      )}
      {trailing && <div className="relative flex shrink-0 items-center gap-2">{trailing}</div>}
      {onOpen && <ChevronRight aria-hidden className="text-faint-foreground" />}
    </div>
  )
}

/**
 * The mt-auto pushes the zone to the bottom when the parent is a flex column with room to spare,
 * as the settings panel of AppDetailTabs is.
 */
export function DangerZone({ children }: { children: ReactNode }) {
  // Ties the section to its heading, which gives it its accessible name. A fixed id would clash if
  // two zones were on one page.
  const id = useId()
  return (
    <section aria-labelledby={id} className="mt-auto pt-8">
      <h3 id={id} className="mb-2 text-sm font-medium text-danger">
        Danger zone
      </h3>
      <div className="divide-y divide-danger/20 rounded-lg border border-danger/30 bg-danger/5">
        {children}
      </div>
    </section>
  )
}

interface DangerZoneActionProps {
  title: string
  description: ReactNode
  label: string
  busy?: boolean
  onClick: () => void
}

/**
 * Calls onClick at once, without asking for confirmation; a caller that wants a question first has
 * to put it into the handler.
 */
export const DangerZoneAction = ({ title, description, label, busy, onClick }: DangerZoneActionProps) => (
  <div className="flex items-center gap-4 px-4 py-3">
    <div className="min-w-0 flex-1">
      <p className="font-medium">{title}</p>
      <p className="text-sm text-muted-foreground">{description}</p>
    </div>
    <Button variant="danger" busy={busy} onClick={onClick}>
      {label}
    </Button>
  </div>
)

interface McpSkillListProps {
  /**
   * The uri serves as the key of the row, so it must be unique in the list, while names may
   * repeat.
   */
  skills: readonly { uri: string; name: string; description?: string | null }[]
}

export const McpSkillList = ({ skills }: McpSkillListProps) => (
  <ul className="divide-y divide-border">
    {skills.map(({ uri, name, description }) => (
      <li key={uri} className="py-2 wrap-anywhere">
        {name}
        {description && <p className="line-clamp-2 text-sm text-muted-foreground">{description}</p>}
      </li>
    ))}
  </ul>
)

/**
 * The widths serve as keys and must therefore all differ. The placeholder bars have no text, so
 * the label is what tells a screen reader what is being loaded.
 */
export const ToolListSkeleton = () => (
  // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- holds the place of a list
  <div role="region" aria-busy aria-label="Loading tools" className="flex flex-col gap-4">
    <Skeleton className="h-4 w-32" />
    {['w-40', 'w-28', 'w-48', 'w-36'].map((width) => (
      <div key={width} className="flex flex-col gap-1.5 pl-5">
        <Skeleton className={cn('h-3.5', width)} />
        <Skeleton className="h-3 w-3/4" />
      </div>
    ))}
  </div>
)
