// @vitest-environment happy-dom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { CanvasActivityDialog } from '@/canvas/canvas-activity-dialog'
import { NewMessagePopover } from '@/conversations/new-message-popover'
import { PermissionsProvider } from '@/core/permissions'
import { queryClient } from '@/core/query/query-cache'
import { SubFlowConfigPanel } from '@/flows/panels/sub-flow-config-panel'
import { FlowRunHistory } from '@/flows/runs/flow-run-history'
import { ScheduleRunList } from '@/schedules/schedule-run-list'
import { Skills } from '@/skills/skills'
import { gatewayPage, playBackend, showPage } from '@/workspace/testing'

// The query client outlives a test, so a list that one case has loaded must be dropped before the
// next one starts.
afterEach(() => {
  cleanup()
  queryClient.removeQueries()
  vi.unstubAllGlobals()
})

const ignore = () => {}

// Each row gives the text for an empty list, the text for a failed one, and a function that makes
// the element only when its case runs.
test.each([
  ['No runs yet.', "Couldn't load runs", () => <ScheduleRunList scheduleId="S" onSelectRun={ignore} />],
  [
    'No runs yet. Run the flow to see history here.',
    "Couldn't load runs",
    () => <FlowRunHistory flowId="F" activeRunId={null} onRunAgain={ignore} runDisabled={false} />,
  ],
  [
    'No integration calls yet.',
    "Couldn't load the activity",
    () => <CanvasActivityDialog open onOpenChange={ignore} canvasId="C" canManage />,
  ],
  [
    'No one matches that',
    "Couldn't load people",
    () => (
      <NewMessagePopover open onOpenChange={ignore}>
        <button type="button">Write</button>
      </NewMessagePopover>
    ),
  ],
  [
    'No other flows found',
    "Couldn't load flows",
    () => <SubFlowConfigPanel node={{ id: 'N', config: {} } as never} />,
  ],
  [
    'No custom skills yet. Create one or fork a built-in.',
    "Couldn't load your skills",
    () => (
      <PermissionsProvider>
        <Skills />
      </PermissionsProvider>
    ),
  ],
])('in place of "%s" a list says that it could not be read, until it is', async (none, told, list) => {
  // The order matters: fetch is stubbed after the backend has been set up, so each request gets
  // the gateway's page and the list fails to load.
  playBackend()
  vi.stubGlobal('fetch', async () => gatewayPage())
  showPage(ignore, { screen: list() })
  await screen.findByText(told)
  // A list that couldn't be read must not pass for an empty one.
  expect(screen.queryByText(none)).toBeNull()
  // Lets requests succeed again before the click, as the second attempt would otherwise fail like
  // the first. The list is then read and really is empty, so the two texts change places.
  playBackend()
  fireEvent.click(screen.getByRole('button', { name: 'Try again' }))
  await screen.findByText(none)
  expect(screen.queryByText(told)).toBeNull()
})
