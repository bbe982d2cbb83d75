/** What the pickers of triggers and of steps are made of. */
import { Plug, Plus, Search, X } from 'lucide-react'
import { Dialog } from 'radix-ui'
import type { KeyboardEvent, ReactNode } from 'react'
import { Link } from 'react-router'
import { ROUTES } from '@/core/paths'
import type { ReadState } from '@/core/query/read-state'
import { IntegrationLogo } from '@/integrations/integration-logo'
import { buttonClass } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { ListRow } from '@/ui/list-row'
import { LoadedList } from '@/ui/loaded-list'
import { RowList } from '@/ui/row-list'
import { Skeleton } from '@/ui/skeleton'
import { EmptyState } from '@/ui/states'

/**
 * Needs a radix `Dialog` around it, since the close button is a `Dialog.Close` and takes its
 * context from there. The caller holds the text and gets it untrimmed with each edit.
 */
interface OfferSearchProps {
  /** "Search steps" */
  label: string
  value: string
  onValueChange: (text: string) => void
  /**
   * Heard on the input only, not on the close button beside it, so a caller can steer its list
   * while the focus stays in the text.
   */
  onKeyDown: (event: KeyboardEvent<HTMLElement>) => void
}

/** The first line of a picker, which is a dialog. */
export const OfferSearch = ({ label, value, onValueChange, onKeyDown }: OfferSearchProps) => (
  <div className="flex h-12 shrink-0 items-center gap-2.5 border-b border-border pr-2.5 pl-4">
    <Search className="text-muted-foreground" />
    <input
      value={value}
      onChange={({ target }) => onValueChange(target.value)}
      placeholder={`${label}…`}
      aria-label={label}
      onKeyDown={onKeyDown}
      className="min-w-0 flex-1 bg-transparent text-md outline-none"
    />
    <Dialog.Close asChild>
      <IconButton label="Close">
        <X />
      </IconButton>
    </Dialog.Close>
  </div>
)

/**
 * The label goes into `aria-label`, so a heading that people should see is up to the caller, and
 * so is a word for the case that there are no rows.
 */
export const OfferRows = ({ label, children }: { label: string; children: ReactNode }) => (
  <RowList aria-label={label} className="flex flex-col p-2 outline-none">
    {children}
  </RowList>
)

interface OfferRowProps {
  icon?: ReactNode
  label: string
  /**
   * Without a text, or with an empty one, the falsy value itself is passed on, so the row gets no
   * empty span as its subtitle.
   */
  description?: string | undefined
  onClick: () => void
}

/**
 * The description may wrap and is cut after two lines. `whitespace-normal` is needed for that:
 * under an inherited `nowrap` there would be no second line to clamp.
 */
export const OfferRow = ({ icon, label, description, onClick }: OfferRowProps) => (
  <ListRow
    roomy
    icon={icon}
    title={label}
    subtitle={description && <span className="line-clamp-2 whitespace-normal">{description}</span>}
    onClick={onClick}
    className="text-foreground"
  >
    <span className="font-medium">{label}</span>
  </ListRow>
)

/**
 * `App` is inferred from `apps`, so `children` gets the caller's own type with all its members,
 * while the browser itself reads just `key`, `label` and `logoUrl`.
 */
interface ConnectedAppBrowserProps<App> {
  /** The read that gives the apps. */
  query: ReadState
  /**
   * Their keys must differ. With two apps of one key, both rows would be marked as selected and
   * only the first app could be opened.
   */
  apps: readonly App[]
  /** Of an app; the first one stands in for it. */
  chosenKey: string | undefined
  /**
   * Nothing changes on screen until the caller passes the key back as `chosenKey`, as no choice is
   * kept here.
   */
  onChoose: (key: string) => void
  /** Stands in for the logo of an app. */
  fallback?: ReactNode
  /** Draws what the chosen one offers. */
  children: (app: App) => ReactNode
}

/** The apps at the left, what the chosen one offers at the right. */
export function ConnectedAppBrowser<
  App extends { key: string; label: string; logoUrl?: string | undefined },
>({ query, apps, chosenKey, onChoose, fallback, children }: ConnectedAppBrowserProps<App>) {
  // A key that fits no app falls back to the first one, just as undefined does: with apps a and b,
  // the key c shows a. The caller isn't told, so the key it holds can differ from the app on
  // screen.
  const chosen = apps.find(({ key }) => key === chosenKey) ?? apps[0]
  // Reached only when `apps` is empty. The read is handed on because an empty array alone can't
  // tell a read under way from one that found nothing. Apps that are there are shown whatever the
  // state of the read.
  if (!chosen)
    return (
      <LoadedList
        query={query}
        name="integrations"
        items={apps}
        loading={<TriggerPickerSkeleton />}
        className="size-full border-0"
        empty={
          <EmptyState
            icon={<Plug />}
            title="No connected integrations. Connect one in Integrations first."
            action={
              <Link to={ROUTES.INTEGRATIONS} className={buttonClass()}>
                Open Integrations
              </Link>
            }
          />
        }
      />
    )
  // `min-h-0` lets the list shrink below the height of its rows, so the apps scroll by themselves
  // and the link under them stays in view. What `children` draws is a flex item beside the nav and
  // has to take the remaining width itself.
  return (
    <div className="flex h-full min-h-0">
      <nav aria-label="Connected apps" className="flex w-48 shrink-0 flex-col border-r border-border">
        <RowList aria-label="Connected apps" className="min-h-0 flex-1 overflow-y-auto p-2 outline-none">
          {apps.map(({ key, label, logoUrl }) => (
            <ListRow
              key={key}
              roomy
              icon={<IntegrationLogo src={logoUrl} size="xs" fallback={fallback} />}
              title={label}
              selected={key === chosen.key}
              onClick={() => onChoose(key)}
              className="text-foreground has-[[aria-current]]:bg-selected"
            >
              {label}
            </ListRow>
          ))}
        </RowList>
        <Link
          to={ROUTES.INTEGRATIONS}
          className="flex items-center gap-2 border-t border-border px-4 py-2.5 text-sm text-muted-foreground hover:text-foreground"
        >
          <Plus />
          Connect another app
        </Link>
      </nav>
      {children(chosen)}
    </div>
  )
}

/**
 * Repeats the two columns of `ConnectedAppBrowser`, with the same `w-48` at the left, so the
 * layout holds still when the apps arrive.
 */
export const TriggerPickerSkeleton = () => (
  <div aria-busy className="flex h-full">
    <div className="flex w-48 flex-col gap-2 border-r border-border p-3">
      {Array.from({ length: 6 }, (_, row) => (
        <Skeleton key={row} className="h-7" />
      ))}
    </div>
    <div className="flex flex-1 flex-col gap-4 p-4">
      {Array.from({ length: 5 }, (_, row) => (
        <div key={row} className="flex items-center gap-3">
          <Skeleton className="size-6" />
          <div className="flex flex-1 flex-col gap-1.5">
            <Skeleton className="h-3.5 w-2/5" />
            <Skeleton className="h-3 w-4/5" />
          </div>
        </div>
      ))}
    </div>
  </div>
)
