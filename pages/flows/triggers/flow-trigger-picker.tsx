import { Plug, Plus, Search, X, Zap } from 'lucide-react'
import { Dialog } from 'radix-ui'
import { type KeyboardEvent, type ReactNode, useMemo, useState } from 'react'
import { Link } from 'react-router'
import { countText } from '@/core/count-text'
import { ROUTES } from '@/core/paths'
import type { ReadState } from '@/core/query/read-state'
import { IntegrationLogo } from '@/integrations/integration-logo'
import { Badge } from '@/ui/badge'
import { buttonClass } from '@/ui/button'
import { DialogFrame } from '@/ui/dialog'
import { IconButton } from '@/ui/icon-button'
import { LoadedList } from '@/ui/loaded-list'
import { enterFirstRow, RowList, rowMark } from '@/ui/row-list'
import { Skeleton } from '@/ui/skeleton'
import { EmptyState } from '@/ui/states'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'
import { useGrowingList } from '@/ui/use-growing-list'
import { useConnectedTriggers } from '../steps/connected-apps'
import { TriggerKindIcon } from '../steps/step-tile'
import { BUILTIN_TRIGGERS, type BuiltinTrigger, type TriggerChoice } from '../steps/trigger-kinds'
import { type AppEvent, type AppEvents, findTriggers, integrationTriggerGroup } from './trigger-choices'
import { triggerEventIcon } from './trigger-event-icon'

interface FlowTriggerPickerProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  onPick: (choice: TriggerChoice) => void
}

/** Chooses what starts a flow. */
export function FlowTriggerPicker({ open, onOpenChange, onPick }: FlowTriggerPickerProps) {
  const [appKey, setAppKey] = useState<string>()
  return (
    <DialogFrame
      open={open}
      onOpenChange={onOpenChange}
      title="Choose a trigger"
      className="h-120 max-w-160 overflow-hidden"
    >
      <TriggerChooser
        appKey={appKey}
        onSelectApp={setAppKey}
        onPick={(choice) => {
          onPick(choice)
          onOpenChange(false)
        }}
      />
    </DialogFrame>
  )
}

interface AppChoice {
  appKey: string | undefined
  onSelectApp: (key: string) => void
}

type OnPick = Pick<FlowTriggerPickerProps, 'onPick'>

function TriggerChooser({ onPick, ...appChoice }: AppChoice & OnPick) {
  const [search, setSearch] = useState('')
  const [tab, setTab] = useState<'builtin' | 'integrations'>('builtin')
  const query = useConnectedTriggers()
  const apps = useMemo(() => (query.data ?? []).map(integrationTriggerGroup), [query.data])
  const found = useMemo(() => (search.trim() ? findTriggers(apps, search) : undefined), [apps, search])
  const press = (event: KeyboardEvent<HTMLElement>) => {
    if (event.nativeEvent.isComposing) return
    const builtin = found?.builtins[0]
    const first = builtin ? { kind: builtin.kind } : found?.events[0]?.pick
    if (event.key === 'Enter' && first) onPick(first)
    enterFirstRow(event, event.currentTarget.closest('[role="dialog"]'))
  }
  return (
    <>
      <div className="flex h-12 shrink-0 items-center gap-2.5 border-b border-border pr-2.5 pl-4">
        <Search className="text-muted-foreground" />
        <input
          value={search}
          onChange={({ target }) => setSearch(target.value)}
          placeholder="Search triggers…"
          aria-label="Search triggers"
          onKeyDown={press}
          className="min-w-0 flex-1 bg-transparent text-md outline-none"
        />
        <Dialog.Close asChild>
          <IconButton label="Close">
            <X />
          </IconButton>
        </Dialog.Close>
      </div>
      {found ? (
        <FoundTriggers {...found} query={query} search={search} onPick={onPick} />
      ) : (
        <Tabs value={tab} onValueChange={setTab} className="flex-1">
          <TabList label="Triggers" className="border-b border-border px-3 py-2">
            <Tab value="builtin">
              <Zap />
              Built-in
            </Tab>
            <Tab value="integrations">
              <Plug />
              Integrations
              {apps.length > 0 && <Badge>{apps.length}</Badge>}
            </Tab>
          </TabList>
          <TabPanel value="builtin" className="overflow-y-auto">
            <Rows label="Built-in triggers">
              {BUILTIN_TRIGGERS.map((trigger) => (
                <BuiltinTriggerRow key={trigger.kind} trigger={trigger} onPick={onPick} />
              ))}
            </Rows>
          </TabPanel>
          <TabPanel value="integrations">
            <ConnectedAppBrowser query={query} apps={apps} onPick={onPick} {...appChoice} />
          </TabPanel>
        </Tabs>
      )}
    </>
  )
}

const Rows = ({ label, children }: { label: string; children: ReactNode }) => (
  <RowList aria-label={label} className="flex flex-col p-2 outline-none">
    {children}
  </RowList>
)

interface TriggerRowProps {
  icon: ReactNode
  label: string
  description?: string | undefined
  onClick: () => void
}

const TriggerRow = ({ icon, label, description, onClick }: TriggerRowProps) => (
  <div {...rowMark}>
    <button
      type="button"
      tabIndex={-1}
      onClick={onClick}
      className="flex w-full items-center gap-3 rounded-lg px-2.5 py-2 text-left hover:bg-hover focus-visible:bg-hover"
    >
      {icon}
      <span className="min-w-0 flex-1">
        <span className="block font-medium wrap-anywhere">{label}</span>
        {description && <span className="line-clamp-2 text-sm text-muted-foreground">{description}</span>}
      </span>
    </button>
  </div>
)

const BuiltinTriggerRow = ({
  trigger: { kind, label, description },
  onPick,
}: { trigger: BuiltinTrigger } & OnPick) => (
  <TriggerRow
    icon={<TriggerKindIcon type={kind} />}
    label={label}
    description={description}
    onClick={() => onPick({ kind })}
  />
)

/** Among those of other apps, an event shows where it comes from. */
function IntegrationEventRow({
  event,
  showsApp = false,
  onPick,
}: { event: AppEvent; showsApp?: boolean } & OnPick) {
  const { label, description, logoUrl, providerLabel, pick } = event
  return (
    <TriggerRow
      icon={
        showsApp ? (
          <IntegrationLogo src={logoUrl} size="xs" fallback={<Plug />} />
        ) : (
          <span className="text-muted-foreground">{triggerEventIcon(label)}</span>
        )
      }
      label={label}
      description={showsApp ? [providerLabel, description].filter(Boolean).join(' · ') : description}
      onClick={() => onPick(pick)}
    />
  )
}

type FoundTriggersProps = ReturnType<typeof findTriggers> & { query: ReadState; search: string } & OnPick

function FoundTriggers({ builtins, events, query, search, onPick }: FoundTriggersProps) {
  const { drawn, onScroll } = useGrowingList(events.length)
  if (builtins.length + events.length === 0)
    return (
      <LoadedList
        query={query}
        name="integrations"
        items={events}
        loading={<TriggerPickerSkeleton />}
        empty={<EmptyState title={`No triggers match “${search.trim()}”. Try the app or event name.`} />}
        className="flex-1 border-0"
      />
    )
  return (
    <div onScroll={onScroll} className="min-h-0 flex-1 overflow-y-auto">
      {builtins.length > 0 && (
        <FoundSection title="Built-in">
          {builtins.map((trigger) => (
            <BuiltinTriggerRow key={trigger.kind} trigger={trigger} onPick={onPick} />
          ))}
        </FoundSection>
      )}
      {events.length > 0 && (
        <FoundSection title="Integrations">
          {events.slice(0, drawn).map((event) => (
            <IntegrationEventRow key={event.key} event={event} showsApp onPick={onPick} />
          ))}
        </FoundSection>
      )}
    </div>
  )
}

const FoundSection = ({ title, children }: { title: string; children: ReactNode }) => (
  <section>
    <h3 className="px-4.5 pt-3 text-xs font-medium text-muted-foreground">{title}</h3>
    <Rows label={title}>{children}</Rows>
  </section>
)

function ConnectedAppBrowser({
  query,
  apps,
  appKey,
  onSelectApp,
  onPick,
}: { query: ReadState; apps: readonly AppEvents[] } & AppChoice & OnPick) {
  const chosen = apps.find(({ key }) => key === appKey) ?? apps[0]
  if (!chosen) {
    return (
      <LoadedList
        query={query}
        name="integrations"
        items={apps}
        loading={<TriggerPickerSkeleton />}
        className="border-0"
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
  }
  return (
    <div className="flex h-full min-h-0">
      <nav aria-label="Connected apps" className="flex w-48 shrink-0 flex-col border-r border-border">
        <RowList aria-label="Connected apps" className="min-h-0 flex-1 overflow-y-auto p-2 outline-none">
          {apps.map(({ key, label, logoUrl }) => (
            <div key={key} {...rowMark}>
              <button
                type="button"
                tabIndex={-1}
                title={label}
                aria-current={key === chosen.key || undefined}
                onClick={() => onSelectApp(key)}
                className="flex h-9 w-full items-center gap-2 rounded-lg px-2 text-left hover:bg-hover aria-current:bg-selected"
              >
                <IntegrationLogo src={logoUrl} size="xs" fallback={<Plug />} />
                <span className="truncate">{label}</span>
              </button>
            </div>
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
      <AppEventList key={chosen.key} app={chosen} onPick={onPick} />
    </div>
  )
}

function AppEventList({ app: { label, events }, onPick }: { app: AppEvents } & OnPick) {
  const { drawn, onScroll } = useGrowingList(events.length)
  return (
    <div onScroll={onScroll} className="flex min-w-0 flex-1 flex-col overflow-y-auto">
      <h3 className="flex items-baseline gap-2 px-4.5 pt-3 font-medium">
        <span className="truncate">{label}</span>
        <span className="shrink-0 text-sm font-normal text-muted-foreground">
          {countText(events.length, 'event')}
        </span>
      </h3>
      {events.length > 0 ? (
        <Rows label={label}>
          {events.slice(0, drawn).map((event) => (
            <IntegrationEventRow key={event.key} event={event} onPick={onPick} />
          ))}
        </Rows>
      ) : (
        <EmptyState title="This app has no events that can start a flow." />
      )}
    </div>
  )
}

const TriggerPickerSkeleton = () => (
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
