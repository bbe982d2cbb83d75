import { ChevronLeft, History, Play, SlidersHorizontal } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useSearchParams } from 'react-router'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { PanelResizeRail } from '@/ui/panel-resize-rail'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'
import { SidePanelPortal } from '@/workspace/layout-slots'
import { usePanelPlace } from '@/workspace/panel-place'
import { useStoredWidth } from '@/workspace/use-stored-width'
import { useFlowBuilderStore } from '../builder/flow-store'
import { FlowRunResults } from '../runs/flow-run-results'
import { StepSettings } from './step-settings'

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
  const [tab, setTab] = useState<FlowPanelTab>(search.get('panel') === 'history' ? 'history' : 'config')
  const [seen, setSeen] = useState({ isRunning, request })
  if (seen.isRunning !== isRunning || seen.request !== request) {
    setSeen({ isRunning, request })
    if (isRunning && !seen.isRunning) setTab('execution')
    else if (request && request !== seen.request && (request.takesFocus || tab !== 'history'))
      setTab('config')
  }
  return [tab, setTab] as const
}

interface PropertiesPanelProps {
  tab: FlowPanelTab
  onTabChange: (tab: FlowPanelTab) => void
  history: ReactNode
}

export function PropertiesPanel({ tab, onTabChange, history }: PropertiesPanelProps) {
  const hasStep = useFlowBuilderStore((state) => state.selectedNodeId !== null)
  const resize = useStoredWidth({
    storageKey: 'flow-builder-inspector-width',
    min: MIN_WIDTH,
    max: MAX_WIDTH,
    usual: 340,
  })
  const { width, className, coversPage } = usePanelPlace(resize.width, MIN_WIDTH)
  // Where there is room for one of both, the flow shows until somebody wants to see more of a step or a run.
  const givesWay = coversPage && tab === 'config' && !hasStep
  const backToFlow = () => {
    useFlowBuilderStore.getState().selectNode(null)
    onTabChange('config')
  }
  return (
    <aside
      aria-label="Flow panel"
      style={{ width, minWidth: MIN_WIDTH }}
      className={cn('flex border-l bg-surface-main', className, givesWay && 'invisible')}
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
      <Tabs value={tab} onValueChange={onTabChange} className="min-w-0 flex-1">
        <SidePanelPortal width={coversPage ? TABS_WIDTH : width}>
          <TabList label="Flow panel" className="px-3">
            {TABS.map(({ tab, label, icon }) => (
              <Tab key={tab} value={tab} disabled={tab === 'config' && !hasStep}>
                {icon}
                <span className={cn(coversPage && 'sr-only')}>{label}</span>
              </Tab>
            ))}
          </TabList>
        </SidePanelPortal>
        {coversPage && (
          <Button variant="ghost" icon={<ChevronLeft />} className="m-2 self-start" onClick={backToFlow}>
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
      </Tabs>
    </aside>
  )
}
