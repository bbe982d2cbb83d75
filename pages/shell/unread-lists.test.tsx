// @vitest-environment happy-dom
import { cleanup, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { CanvasActivityDialog } from '@/canvas/canvas-activity-dialog'
import { NewMessagePopover } from '@/conversations/new-message-popover'
import { queryClient } from '@/core/query/query-cache'
import { SubFlowConfigPanel } from '@/flows/panels/sub-flow-config-panel'
import { FlowRunHistory } from '@/flows/runs/flow-run-history'
import { ScheduleRunList } from '@/schedules/schedule-run-list'
import { MemoryGroupDetailsDialog } from '@/settings/memory/memory-group-details-dialog'
import { Toaster } from '@/ui/toaster'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { gatewayPage, loseProjects, showPage } from '@/workspace/testing'

afterEach(() => {
  cleanup()
  queryClient.removeQueries()
  vi.unstubAllGlobals()
})

const ignore = () => {}
const group = { id: 'G', name: 'Shop', projects: [], project_count: 0, can_manage: true, created_at: '' }

test.each([
  ['No runs yet.', "Couldn't load the runs", () => <ScheduleRunList scheduleId="S" onSelectRun={ignore} />],
  [
    'No runs yet. Run the flow to see history here.',
    "Couldn't load the flow's runs",
    () => <FlowRunHistory flowId="F" activeRunId={null} onRunAgain={ignore} runDisabled={false} />,
  ],
  [
    'No integration calls yet.',
    "Couldn't load the activity",
    () => <CanvasActivityDialog open onOpenChange={ignore} canvasId="C" canManage />,
  ],
  [
    'No one matches that',
    "Couldn't load the people",
    () => (
      <NewMessagePopover open onOpenChange={ignore}>
        <button type="button">Write</button>
      </NewMessagePopover>
    ),
  ],
  [
    'Select a flow',
    "Couldn't load the flows",
    () => <SubFlowConfigPanel node={{ id: 'N', config: {} } as never} />,
  ],
  [
    /^No projects yet/,
    "Couldn't load the projects",
    () => <MemoryGroupDetailsDialog group={group} onEdit={ignore} onClose={ignore} />,
  ],
])('beside "%s" stands that the list could not be read', async (none, told, list) => {
  vi.stubGlobal('fetch', async () => gatewayPage())
  showPage(ignore, {
    screen: (
      <ThemeModeProvider>
        {list()}
        <Toaster />
      </ThemeModeProvider>
    ),
  })
  await loseProjects()
  await screen.findByText(none)
  expect(await screen.findByText(told)).toBeTruthy()
})
