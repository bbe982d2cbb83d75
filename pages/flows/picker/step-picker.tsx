/*
 * Shows a floating dialog in which the user browses or searches for a step to add. Connected apps
 * are loaded and turned into templates, which are then shown by category, by app or as search
 * results. Whichever view is up, a click ends in `onPick` with a template, and Enter in the search
 * field picks the first match. The position hook works out where the dialog fits, using the same
 * size constants as the dialog's style.
 */
import { Puzzle } from 'lucide-react'
import { Dialog } from 'radix-ui'
import { type KeyboardEvent, useMemo, useState } from 'react'
import type { FlowActionProvider } from '@/core/endpoints/flows'
import { useWindowEvent } from '@/core/use-window-event'
import { IntegrationLogo } from '@/integrations/integration-logo'
import { cn } from '@/ui/cn'
import { useDialogFocus } from '@/ui/dialog-focus'
import { LoadedList } from '@/ui/loaded-list'
import { Skeleton } from '@/ui/skeleton'
import { EmptyState } from '@/ui/states'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'
import { useConnectedActions } from '../steps/connected-apps'
import { OfferSearch } from '../triggers/offers'
import { IntegrationActionsPane } from './integration-actions-pane'
import {
  builtinStepTemplates,
  DEFAULT_STEP_CATEGORY,
  findSteps,
  integrationStepGroups,
  STEP_CATEGORIES,
  type StepCategoryId,
  type StepTemplate,
} from './step-templates'

/**
 * Pixels. The position and the style of the dialog both rest on these, so a change of size in one
 * place alone would let it run over the window's edge.
 */
const WIDTH = 520
const HEIGHT = 460
const MARGIN = 8

/** Beside the point where it was asked for, within the window. Nothing while a part of the point is missing. */
export function useStepPickerPosition(x: number | undefined, y: number | undefined) {
  // The arguments may be undefined so that callers can run the hook before there is a point to
  // open at.
  if (x === undefined || y === undefined) return undefined
  // Without a window, as when rendering on a server, there is no size to fit into, and the point
  // is used as it is.
  if (typeof window === 'undefined') return { left: x, top: y }
  // Moves the start back until the whole size and a margin fit. In a window 1280 wide, x = 1000
  // becomes 1280 - 520 - 8 = 752. The outer `max` has the last word: at 500 wide the limit would
  // be -28, so the result is 8.
  const within = (at: number, size: number, room: number) =>
    Math.max(MARGIN, Math.min(at, room - size - MARGIN))
  // Read at render time, so a resized window counts only once the caller renders again.
  return { left: within(x, WIDTH, window.innerWidth), top: within(y, HEIGHT, window.innerHeight) }
}

interface PickProps {
  onPick: (template: StepTemplate) => void
}

const grid = 'grid grid-cols-2 gap-1.5'

function StepTemplateTile({ template, onPick }: PickProps & { template: StepTemplate }) {
  // The puzzle icon stands in for templates that have no icon of their own, which is so for the
  // actions of connected apps. The icon is only the fallback of the logo.
  const { label, app, icon: Icon = Puzzle, logoUrl } = template
  return (
    <button
      type="button"
      title={app ? `${label} · ${app}` : label}
      onClick={() => onPick(template)}
      className="flex h-10 min-w-0 items-center gap-2.5 rounded-lg border border-border px-2 text-left text-sm transition-colors hover:border-border-strong hover:bg-hover"
    >
      <IntegrationLogo src={logoUrl} size="xs" fallback={<Icon />} />
      <span className="min-w-0 leading-4">
        <span className="block truncate">{label}</span>
        {app && <span className="block truncate text-xs text-muted-foreground">{app}</span>}
      </span>
    </button>
  )
}

const StepTemplateGrid = ({ templates, onPick }: PickProps & { templates: readonly StepTemplate[] }) => (
  <div className={grid}>
    {templates.map((template) => (
      <StepTemplateTile key={template.key} template={template} onPick={onPick} />
    ))}
  </div>
)

const NoSteps = ({ title }: { title: string }) => <EmptyState icon={<Puzzle />} title={title} />

function StepPickerSection({
  title,
  templates,
  onPick,
}: PickProps & { title: string; templates: readonly StepTemplate[] }) {
  // Returning null drops the heading too, so no title stands above an empty grid.
  if (templates.length === 0) return null
  return (
    <section className="mb-4 last:mb-0">
      <h3 className="mb-1.5 text-xs font-medium text-muted-foreground">{title}</h3>
      <StepTemplateGrid templates={templates} onPick={onPick} />
    </section>
  )
}

const Loading = () => (
  <div className={grid}>
    <output className="sr-only">Loading steps</output>
    {Array.from({ length: 6 }, (_, place) => (
      <Skeleton key={place} className="h-10 rounded-lg" />
    ))}
  </div>
)

/**
 * Covers the categories other than `integrations`, which has a pane of its own in the picker.
 * Explore is split into sections; the rest are a plain grid or a hint that there is nothing yet.
 */
function CategorySteps({
  category,
  templates,
  onPick,
}: PickProps & { category: StepCategoryId; templates: readonly StepTemplate[] }) {
  // A template may belong to several categories, as the app actions do with `integrations` and
  // `explore`, so the same step can turn up under more than one tab.
  const steps = templates.filter(({ categories }) => categories.includes(category))
  if (category !== 'explore') {
    if (steps.length > 0) return <StepTemplateGrid templates={steps} onPick={onPick} />
    return (
      <NoSteps
        title={category === 'approval' ? 'Approval steps are coming soon.' : 'No steps in this category yet.'}
      />
    )
  }
  // The sections overlap on purpose of their filters: a highlighted built-in step is also popular
  // and also among all steps. Each section has its own grid, so the repeated keys don't clash.
  return (
    <>
      <StepPickerSection title="Popular" templates={steps.filter((one) => one.popular)} onPick={onPick} />
      <StepPickerSection
        title="Highlights"
        templates={steps.filter((one) => one.highlight)}
        onPick={onPick}
      />
      <StepPickerSection title="All steps" templates={steps} onPick={onPick} />
    </>
  )
}

/**
 * One constant array instead of a literal at the point of use: a new `[]` on each render would
 * change the dependency of both `useMemo` calls and rebuild the templates every time while there
 * is no data.
 */
const NO_APPS: FlowActionProvider[] = []

interface StepPickerProps extends PickProps {
  /**
   * Pixels from the window's edges, since the content is positioned as `fixed`.
   */
  left: number
  top: number
  onClose: () => void
}

/**
 * Open for as long as it is mounted: `open` is fixed, so the parent has to remove it when
 * `onClose` is called. Picking doesn't close it either; that too is up to the parent's `onPick`.
 */
export function StepPicker({ left, top, onPick, onClose }: StepPickerProps) {
  const query = useConnectedActions()
  const { isLoading } = query
  const apps = query.data ?? NO_APPS
  const templates = useMemo(() => builtinStepTemplates(apps), [apps])
  const groups = useMemo(() => integrationStepGroups(apps), [apps])
  const [search, setSearch] = useState('')
  // Held here rather than in the tabs, which are unmounted during a search, so clearing the search
  // returns to the category that was open before.
  const [category, setCategory] = useState<StepCategoryId>(DEFAULT_STEP_CATEGORY)
  const { content } = useDialogFocus()
  // A dialog stays where a press beside it means something else, as on a step.
  useWindowEvent('pointerdown', ({ target }) => {
    // The picker's own content is a dialog as well, so presses inside it are spared by the same
    // test.
    if (!(target as Element).closest('[role=dialog]')) onClose()
  })
  // Spaces alone don't count as a search. They would otherwise match every step, since the trimmed
  // query is empty.
  const isSearching = search.trim() !== ''
  const found = isSearching ? findSteps(templates, search) : []

  const pickFirst = (event: KeyboardEvent) => {
    // Enter is ignored while it confirms text from an input method, when nothing matches, and
    // while apps load. During loading the matches cover only the built-in steps and aren't on
    // screen, so picking one would surprise the user.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || !found[0] || isLoading) return
    event.preventDefault()
    onPick(found[0])
  }
  const body = 'min-h-0 flex-1 overflow-y-auto p-3'
  // Not modal, so the canvas beside it can still be used. Escape during text composition is held
  // back from closing the dialog, because there it belongs to the input method.
  return (
    <Dialog.Root open modal={false} onOpenChange={onClose}>
      <Dialog.Portal>
        <Dialog.Content
          {...content}
          aria-describedby={undefined}
          onEscapeKeyDown={(event) => event.isComposing && event.preventDefault()}
          // A menu that led here gives the focus back to its card.
          onFocusOutside={(event) => event.preventDefault()}
          style={{ left, top, width: `min(${WIDTH}px, 100vw - ${2 * MARGIN}px)`, height: HEIGHT }}
          className="floating fixed z-50 flex flex-col rounded-xl bg-popover text-popover-foreground shadow-overlay"
        >
          <Dialog.Title className="sr-only">Add a step</Dialog.Title>
          <OfferSearch label="Search steps" value={search} onValueChange={setSearch} onKeyDown={pickFirst} />
          {isSearching ? (
            <div className={body}>
              {isLoading ? (
                <Loading />
              ) : (
                <LoadedList
                  query={query}
                  name="integrations"
                  items={found}
                  empty={<NoSteps title="No steps match your search." />}
                >
                  <StepTemplateGrid templates={found} onPick={onPick} />
                </LoadedList>
              )}
            </div>
          ) : (
            <Tabs value={category} onValueChange={setCategory} className="min-h-0 flex-1">
              <TabList label="Kinds of steps" className="border-b border-border px-3 py-2">
                {STEP_CATEGORIES.map(({ id, label }) => (
                  <Tab key={id} value={id}>
                    {label}
                  </Tab>
                ))}
              </TabList>
              <TabPanel
                value={category}
                className={cn(body, category === 'integrations' && !isLoading && 'p-0')}
              >
                {isLoading ? (
                  <Loading />
                ) : category === 'integrations' ? (
                  <IntegrationActionsPane query={query} groups={groups} onPick={onPick} />
                ) : (
                  <CategorySteps category={category} templates={templates} onPick={onPick} />
                )}
              </TabPanel>
            </Tabs>
          )}
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
