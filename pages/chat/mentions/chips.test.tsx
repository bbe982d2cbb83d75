// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { canvasesApi } from '@/core/endpoints/canvases'
import { schedulesApi } from '@/core/endpoints/schedules'
import { queryCache } from '@/core/query/query-cache'
import { ArtifactPanelStore } from '../place/artifact-panel'
import { BrowserTabChip, ChromeTabChip } from './browser-chips'
import { CanvasChip } from './canvas-chip'
import { FileMention } from './file-mention'
import { PlaceOfConversation } from '../place/conversation-place'
import { loadIntegrationLogo } from './logo-cache'
import { ScheduleMention } from './schedule-mention'

/**
 * Has the form of a UUID, without which CanvasChip neither fetches nor opens anything.
 */
const id = '0c4e1c1e-9d7b-4f57-9a51-2f3d6f0a1b2c'
/**
 * Only the two fields given here are set in the context, hence the cast.
 */
const show = (chip: React.ReactNode) =>
  render(
    <AtomRegistryProvider>
      <AuthContext value={{ activeWorkspaceId: 'W', isSwitchingWorkspace: false } as AuthContextValue}>
        {chip}
      </AuthContext>
    </AtomRegistryProvider>,
  )

// Set up anew before each test, because restoreAllMocks removes the spies after it.
beforeEach(() => {
  // Minute 0 and hour 9 on days 1 to 5 read as weekdays at 09:00, and the schedule that is not
  // enabled reads as Paused; the title in the schedule test is made of these.
  vi.spyOn(schedulesApi, 'get').mockResolvedValue({
    name: 'Report',
    cron_expression: '0 9 * * 1-5',
    timezone: 'UTC',
    enabled: false,
  } as never)
  vi.spyOn(canvasesApi, 'get').mockResolvedValue({ artifact: { name: 'Board' } } as never)
})
// The chips are unmounted before the query cache is reset, so none of them is left to react to it.
// The panel's store lives outside the components and would carry its artifacts into the next test.
afterEach(async () => {
  cleanup()
  await queryCache.reset()
  ArtifactPanelStore.getState().clearArtifacts()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

it('names a browser tab, or the browser alone', () => {
  show(
    <>
      <ChromeTabChip payload="7" />
      <BrowserTabChip payload={{ url: 'https://example.com/a', title: '' }} />
      <PlaceOfConversation openFile={() => {}}>
        <FileMention path="/art/logo.SVG" label="logo" />
      </PlaceOfConversation>
      <FileMention path="/art/plan.md" label="@plan.md" />
    </>,
  )
  expect(screen.getByTitle('Chrome tab 7').textContent).toBe('Chrome tab')
  expect(screen.getByTitle('https://example.com/a').textContent).toBe('example.com')
  // The title drops the leading slash, and the chip shows the file's own name with its ending, not
  // the label it was given.
  expect(screen.getByTitle('Preview art/logo.SVG').textContent).toBe('logo.SVG')
  // Nothing opens files here.
  expect(screen.getByText('@plan.md').tagName).toBe('SPAN')
})

it('tells when a schedule runs, and asks for none that an agent has not made yet', async () => {
  const mention = (id: string) => (
    <PlaceOfConversation openFile={() => {}}>
      <ScheduleMention id={id} label={null} />
    </PlaceOfConversation>
  )
  // Checked before the real id is shown, since that one does send a request. Both chips stay
  // mounted side by side.
  show(mention('pending'))
  expect(schedulesApi.get).not.toHaveBeenCalled()
  show(mention(id))
  fireEvent.click(await screen.findByTitle('Report · weekdays at 09:00 (UTC) · Paused'))
  expect([...ArtifactPanelStore.getState().artifacts.values()].map(({ scheduleId }) => scheduleId)).toEqual([
    id,
  ])
})

it('opens a canvas, and by itself when an agent has just made it', async () => {
  const panel = () => ArtifactPanelStore.getState()
  // Neither autoOpen nor a click gets past the check for a UUID. The label keeps the first 8
  // characters of the id.
  show(<CanvasChip canvasId="not-an-id-at-all" autoOpen />)
  fireEvent.click(screen.getByText('canvas:not-an-i…'))
  expect(panel().artifacts.size).toBe(0)
  show(<CanvasChip canvasId={id} autoOpen />)
  // Needs no waiting: render runs the effects before it returns, and the canvas opens by its id
  // before its name is known.
  expect(panel()).toMatchObject({ panelOpen: true, currentArtifactId: `canvas:${id}` })
  // Closed so that the click has something to open. Waiting for Board makes sure the name has
  // arrived, which the click then passes on as the title.
  panel().closePanel()
  fireEvent.click(await screen.findByText('Board'))
  expect(panel().artifacts.get(`canvas:${id}`)?.title).toBe('Board')
  expect(panel().panelOpen).toBe(true)
})

it('fetches each logo once, also one that is not there', async () => {
  const fetch = vi.fn(async (url: string) => new Response('', { status: url.endsWith('gone') ? 404 : 200 }))
  vi.stubGlobal('fetch', fetch)
  // The two calls for /a start together, so the second must join the request of the first and
  // cannot rely on a finished one.
  const shown = await Promise.all(['/a', '/a', '/gone'].map(loadIntegrationLogo))
  expect(shown[0]).toMatch(/^blob:/)
  expect(shown[1]).toBe(shown[0])
  // A logo that is not there answers with its own address, and that answer is remembered too. Four
  // calls thus make two requests, one for each address.
  expect([shown[2], await loadIntegrationLogo('/gone')]).toEqual(['/gone', '/gone'])
  expect(fetch).toHaveBeenCalledTimes(2)
})
