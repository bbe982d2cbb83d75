/*
 * Shows a step's settings, a run or the history in a panel at the right of the flow, and decides
 * which of them is in front. useFlowPanelTab picks the tab from runs and from requests in the
 * builder store, and useFlowPanel adds the width, whether the panel is open and how it closes.
 * PropertiesPanel draws that result, which its caller passes in, so the page can use the same
 * state for its own layout. The tabs go through SidePanelPortal, while their content lies over the
 * flow.
 */
import { ChevronLeft, History, Play, SlidersHorizontal, X } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useSearchParams } from 'react-router'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { PanelResizeRail } from '@/ui/panel-resize-rail'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'
import { SidePanelPortal } from '@/workspace/layout-slots'
import { usePanelPlace } from '@/workspace/panel-place'
import { useStoredWidth } from '@/workspace/use-stored-width'
import { useFlowBuilderStore } from '../builder/flow-store'
import { FlowRunResults } from '../runs/flow-run-results'
import { StepSettings } from './step-settings'

/**
 * The limits of the stored width. The lower one also goes to usePanelPlace.
 */
const MIN_WIDTH = 280
const MAX_WIDTH = 720
/** Of their icons alone, where the panel has no room of its own. */
const TABS_WIDTH = 136

const TABS = [
  { tab: 'config', label: 'Step', icon: <SlidersHorizontal /> },
  { tab: 'execution', label: 'Run', icon: <Play /> },
  { tab: 'history', label: 'History', icon: <History /> },
] as const

type FlowPanelTab = (typeof TABS)[number]['tab']

/** The panel follows what happens: a run that begins, and a step that is picked. */
export function useFlowPanelTab(isRunning: boolean) {
  const [search] = useSearchParams()
  const request = useFlowBuilderStore((state) => state.settingsRequest)
  // The address counts for the first render only: panel=history opens the history, anything else
  // the step.
  const [tab, setTab] = useState<FlowPanelTab>(search.get('panel') === 'history' ? 'history' : 'config')
  // What the last change was judged by. It begins with the present values, so a run that is
  // already on when the page opens doesn't move the tab.
  const [seen, setSeen] = useState({ isRunning, request })
  // Compared while rendering, not in an effect, so the old tab isn't painted first. Each change
  // has to be stored in seen, or the condition would stay true and the render would repeat without
  // end.
  if (seen.isRunning !== isRunning || seen.request !== request) {
    setSeen({ isRunning, request })
    // Only the beginning of a run moves the tab, its end leaves it alone. If a run begins in the
    // same render as a request comes, the run wins and the request counts as seen. A request that
    // is cleared to null moves nothing.
    if (isRunning && !seen.isRunning) setTab('execution')
    else if (request && request !== seen.request && (request.takesFocus || tab !== 'history'))
      setTab('config')
  }
  return [tab, setTab] as const
}

/** Nothing of it shows until somebody wants to see more of a step or a run: the flow has the room. */
export function useFlowPanel(isRunning: boolean) {
  const [tab, setTab] = useFlowPanelTab(isRunning)
  const hasStep = useFlowBuilderStore((state) => state.selectedNodeId !== null)
  const resize = useStoredWidth({
    storageKey: 'flow-builder-inspector-width',
    min: MIN_WIDTH,
    max: MAX_WIDTH,
    usual: 340,
  })
  // This width is the one drawn and used for the inset, while resize keeps the stored one.
  const { width, coversPage } = usePanelPlace(resize.width, MIN_WIDTH)
  // 'config' without a selected step is the closed state. A run and the history need no step, so
  // they are open whenever their tab is set.
  const isOpen = tab !== 'config' || hasStep
  return {
    tab,
    setTab,
    hasStep,
    isOpen,
    resize,
    width,
    coversPage,
    /** How much of the flow it covers at the right. */
    inset: isOpen && !coversPage ? width : 0,
    // Both steps are needed: a step that stays selected would keep 'config' open, and the run or
    // history tab would stay open without any step.
    close: () => {
      useFlowBuilderStore.getState().selectNode(null)
      setTab('config')
    },
  }
}

interface PropertiesPanelProps {
  panel: ReturnType<typeof useFlowPanel>
  history: ReactNode
}

/** Lies over the flow, which stays where it is. */
export function PropertiesPanel({ panel, history }: PropertiesPanelProps) {
  const { tab, setTab, hasStep, isOpen, resize, width, coversPage, close } = panel
  // While the panel is closed the value is '', so no tab looks chosen although tab still says
  // 'config'. An empty value coming back is dropped, since setTab takes only the names in TABS.
  return (
    <Tabs<FlowPanelTab | ''>
      value={isOpen ? tab : ''}
      onValueChange={(next) => next && setTab(next)}
      className="contents"
    >
      <SidePanelPortal width={coversPage ? TABS_WIDTH : width}>
        <TabList label="Flow panel" className="flex-1 px-3">
          {TABS.map(({ tab, label, icon }) => (
            <Tab key={tab} value={tab} disabled={tab === 'config' && !hasStep}>
              {icon}
              <span className={cn(coversPage && 'sr-only')}>{label}</span>
            </Tab>
          ))}
        </TabList>
        {isOpen && !coversPage && (
          <IconButton label="Close flow panel" tooltip="Close" onClick={close} className="mr-2">
            <X />
          </IconButton>
        )}
      </SidePanelPortal>
      <aside
        aria-label="Flow panel"
        hidden={!isOpen}
        style={{ width }}
        className="absolute inset-y-0 right-0 z-30 flex flex-col border-l bg-surface-main"
      >
        {!coversPage && (
          <PanelResizeRail
            {...resize}
            side="left"
            name="properties panel"
            title="Drag to resize properties panel"
            width={width}
          />
        )}
        {coversPage && (
          <Button variant="ghost" icon={<ChevronLeft />} className="m-2 self-start" onClick={close}>
            Back to flow
          </Button>
        )}
        <TabPanel value="config" className="flex flex-col overflow-y-auto">
          <StepSettings />
        </TabPanel>
        <TabPanel value="execution" className="flex flex-col overflow-y-auto">
          <FlowRunResults />
        </TabPanel>
        <TabPanel value="history" className="flex flex-col">
          {history}
        </TabPanel>
      </aside>
    </Tabs>
  )
}
