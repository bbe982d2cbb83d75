/*
 * Shows a dialog in which somebody picks what starts a flow, and hands the pick to its owner as a
 * `TriggerChoice`. With a blank search it offers two tabs, the built-in triggers and the events of
 * each connected app; any other search replaces both with one list of matches. A click on a row
 * and Enter in the search field end in the same `onPick`, which also closes the dialog. Long lists
 * of events are drawn in part and grow as they are scrolled.
 */
import { FileText, List, Plug, Plus, RefreshCw, Search, Trash2, Zap } from 'lucide-react'
import {
  type ComponentProps,
  type KeyboardEvent,
  type ReactElement,
  type ReactNode,
  useMemo,
  useState,
} from 'react'
import { countText } from '@/core/count-text'
import type { ReadState } from '@/core/query/read-state'
import { IntegrationLogo } from '@/integrations/integration-logo'
import { Badge } from '@/ui/badge'
import { DialogFrame } from '@/ui/dialog'
import { LoadedList } from '@/ui/loaded-list'
import { enterFirstRow } from '@/ui/row-list'
import { EmptyState } from '@/ui/states'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'
import { useGrowingList } from '@/ui/use-growing-list'
import { useConnectedTriggers } from '../steps/connected-apps'
import { TriggerKindIcon } from '../steps/step-tile'
import { BUILTIN_TRIGGERS, type BuiltinTrigger, type TriggerChoice } from '../steps/trigger-kinds'
import { ConnectedAppBrowser, OfferRow, OfferRows, OfferSearch, TriggerPickerSkeleton } from './offers'
import { type AppEvent, type AppEvents, findTriggers, integrationTriggerGroup } from './trigger-choices'

interface FlowTriggerPickerProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  onPick: (choice: TriggerChoice) => void
}

/** Chooses what starts a flow. */
export function FlowTriggerPicker({ open, onOpenChange, onPick }: FlowTriggerPickerProps) {
  // Held outside the dialog's content, so the chosen app outlasts an unmount of that content. The
  // search and the tab live in `TriggerChooser` and begin anew when it mounts.
  const [appKey, setAppKey] = useState<string>()
  return (
    <DialogFrame
      open={open}
      onOpenChange={onOpenChange}
      title="Choose a trigger"
      className="h-120 max-w-160 overflow-hidden"
    >
      <TriggerChooser
        chosenKey={appKey}
        onChoose={setAppKey}
        onPick={(choice) => {
          // The owner gets the choice before it is asked to close. If `onPick` throws, the dialog
          // isn't asked to close.
          onPick(choice)
          onOpenChange(false)
        }}
      />
    </DialogFrame>
  )
}

/**
 * Taken from the browser's own props, since the chooser hands them through without reading them.
 */
type AppChoice = Pick<ComponentProps<typeof ConnectedAppBrowser>, 'chosenKey' | 'onChoose'>

type OnPick = Pick<FlowTriggerPickerProps, 'onPick'>

function TriggerChooser({ onPick, ...appChoice }: AppChoice & OnPick) {
  const [search, setSearch] = useState('')
  // Kept here and not in the tabs, which are taken away while matches show: clearing the search
  // brings back the same tab.
  const [tab, setTab] = useState<'builtin' | 'integrations'>('builtin')
  const query = useConnectedTriggers()
  // Until the apps have loaded this is an empty list. The memo keeps the same array between
  // renders, so that the search below doesn't run again without need.
  const apps = useMemo(() => (query.data ?? []).map(integrationTriggerGroup), [query.data])
  // Undefined means that nobody is searching, which is not the same as a search without matches: a
  // search of only spaces still shows the tabs.
  const found = useMemo(() => (search.trim() ? findTriggers(apps, search) : undefined), [apps, search])
  const press = (event: KeyboardEvent<HTMLElement>) => {
    // While an input method composes a word, Enter confirms the word and arrows choose among its
    // proposals. React's own event lacks this flag, hence `nativeEvent`.
    if (event.nativeEvent.isComposing) return
    const builtin = found?.builtins[0]
    // Follows the order on screen, where built-in triggers stand above events. Without a search
    // there is no first match, and Enter picks nothing.
    const first = builtin ? { kind: builtin.kind } : found?.events[0]?.pick
    if (event.key === 'Enter' && first) onPick(first)
    // The rows lie outside the search field, so they are looked for from the dialog that holds
    // both.
    enterFirstRow(event, event.currentTarget.closest('[role="dialog"]'))
  }
  return (
    <>
      <OfferSearch label="Search triggers" value={search} onValueChange={setSearch} onKeyDown={press} />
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
            <OfferRows label="Built-in triggers">
              {BUILTIN_TRIGGERS.map((trigger) => (
                <BuiltinTriggerRow key={trigger.kind} trigger={trigger} onPick={onPick} />
              ))}
            </OfferRows>
          </TabPanel>
          <TabPanel value="integrations">
            <ConnectedAppBrowser query={query} apps={apps} fallback={<Plug />} {...appChoice}>
              {(app) => <AppEventList key={app.key} app={app} onPick={onPick} />}
            </ConnectedAppBrowser>
          </TabPanel>
        </Tabs>
      )}
    </>
  )
}

/**
 * Passes on nothing but the kind. `applyTriggerChoice` then names the step after the kind's title.
 */
const BuiltinTriggerRow = ({
  trigger: { kind, label, description },
  onPick,
}: { trigger: BuiltinTrigger } & OnPick) => (
  <OfferRow
    icon={<TriggerKindIcon type={kind} />}
    label={label}
    description={description}
    onClick={() => onPick({ kind })}
  />
)

/**
 * The first match wins, so the order counts: `Get all users` gets the list icon, not the file.
 * Whole words are compared, so `renewed` doesn't count as `new`.
 */
const EVENT_ICONS: readonly { words: RegExp; icon: ReactElement }[] = [
  { words: /\b(?:new|created?|added)\b/, icon: <Plus /> },
  { words: /\b(?:updated?|changed)\b/, icon: <RefreshCw /> },
  { words: /\b(?:deleted?|removed)\b/, icon: <Trash2 /> },
  { words: /\b(?:list|all)\b/, icon: <List /> },
  { words: /\b(?:search|find|query|resolve|ask)\b/, icon: <Search /> },
  { words: /\b(?:get|read|fetch)\b/, icon: <FileText /> },
]

/** What an event is about, by the words of its name. */
const triggerEventIcon = (label: string): ReactElement => {
  // The patterns know only small letters, so without this `New message` would fall through to the
  // default icon.
  const name = label.toLowerCase()
  return EVENT_ICONS.find(({ words }) => words.test(name))?.icon ?? <Zap />
}

/** Among those of other apps, an event shows where it comes from. */
function IntegrationEventRow({
  event,
  showsApp = false,
  onPick,
}: { event: AppEvent; showsApp?: boolean } & OnPick) {
  // A row among search results shows the app's logo and puts its name before the description, as
  // in `Mail · A message came in`. Whichever part is missing is left out together with its dot.
  const { label, description, logoUrl, providerLabel, pick } = event
  return (
    <OfferRow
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

/**
 * `query` tells how far the loading of the apps has come, which matters when nothing is found.
 */
type FoundTriggersProps = ReturnType<typeof findTriggers> & { query: ReadState; search: string } & OnPick

function FoundTriggers({ builtins, events, query, search, onPick }: FoundTriggersProps) {
  // Must stay above the early return, since React needs the same hooks in the same order at each
  // render.
  const { drawn, onScroll } = useGrowingList(events.length)
  // No match may only mean that the apps haven't loaded yet, so the list gets the state of the
  // query, with a skeleton for loading and a message for no match.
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
  // Both sections scroll as one, but `drawn` limits only the events; built-in matches are drawn in
  // full.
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
    <OfferRows label={title}>{children}</OfferRows>
  </section>
)

function AppEventList({ app: { label, events }, onPick }: { app: AppEvents } & OnPick) {
  // The picker gives this list the app's key, so another app mounts a new one and its count of
  // drawn rows starts over. The heading counts all events, drawn or not.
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
        <OfferRows label={label}>
          {events.slice(0, drawn).map((event) => (
            <IntegrationEventRow key={event.key} event={event} onPick={onPick} />
          ))}
        </OfferRows>
      ) : (
        <EmptyState title="This app has no events that can start a flow." />
      )}
    </div>
  )
}
