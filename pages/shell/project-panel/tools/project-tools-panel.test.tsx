// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor, within } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nangoApi } from '@/core/endpoints/nango'
import { type ProjectTool, projectToolsApi, type ProjectToolsProfile } from '@/core/endpoints/project-tools'
import { queryClient } from '@/core/query/query-cache'
import { showPage } from '@/workspace/testing'
import { ProjectToolsPanel } from './project-tools-panel'

/**
 * Uses the id as the name too, and starts from a tool that asks first; fields come last and so
 * override any default.
 */
const tool = (id: string, provider: string, fields: Partial<ProjectTool> = {}): ProjectTool => ({
  integration_action_id: id,
  name: id,
  provider,
  pre_approved: false,
  user_accessible: true,
  ...fields,
})

/**
 * Stands for what the service has stored. Tests change it in place, and the panel sees that at its
 * next read.
 */
let profile: ProjectToolsProfile

// Built anew for each test because tests write to it. Two entries leave enabled out on purpose:
// Team chat, which then counts as on, and computer_use, which then counts as off.
beforeEach(() => {
  profile = {
    mode: 'auto',
    pool: [
      tool('send_message', 'slack', { pre_approved: true }),
      tool('delete_channel', 'slack', { disabled: true }),
      tool('search', 'notion'),
    ],
    integrations: [
      { id: 'browser_use', provider: 'browser_use', enabled: true },
      { id: 'computer_use', provider: 'computer_use' },
      { id: 's', provider: 'slack', label: 'Team chat' },
      { id: 'n', provider: 'notion', label: 'Notion', enabled: false },
    ],
    mcp_servers: [{ id: 'mcp:1', name: 'linear', enabled: true }],
    computer_apps: [],
  }
  // The clone keeps the panel's data apart from this object. Without it, a test's later write
  // would also alter the profile the panel already holds, with no read in between.
  vi.spyOn(projectToolsApi, 'getProfile').mockImplementation(async () => structuredClone(profile))
  // With no services listed, names fall back to provider ids, which is why the tests expect
  // "slack" and "notion" in lower case.
  vi.spyOn(nangoApi, 'listIntegrations').mockResolvedValue({ data: [] })
})
// Unmounts before it empties the query cache, which the tests share, so the next test starts by
// loading its own profile and not with the one left here.
afterEach(() => {
  cleanup()
  queryClient.removeQueries()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * The loading region may be gone before it can be seen, so its absence is tolerated; the app's
 * name is the real sign that the profile has arrived.
 */
async function openTools() {
  showPage(() => null, { screen: <ProjectToolsPanel projectId="P" /> })
  await screen.findByRole('region', { name: 'Loading apps' }).catch(() => null)
  await screen.findByText('Team chat')
}
const find = (text: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value: text } })
/**
 * Goes by the switches, so an entry without one isn't counted. Outside the desktop app that leaves
 * out Computer Use.
 */
const names = () => screen.queryAllByRole('switch').map((one) => one.closest('div')!.textContent)
/**
 * Matches just the start, as a tab's name ends with its count, such as "On 2".
 */
const tab = (name: string) => screen.getByRole('tab', { name: new RegExp(`^${name}`) })

test('apps are on unless switched off, Computer Use is off unless switched on', async () => {
  await openTools()
  // All 4 are Team chat, notion, linear and Computer Use; browser_use isn't shown. On are Team
  // chat and linear, off are notion and Computer Use.
  expect(['All', 'On', 'Off'].map((name) => tab(name).textContent)).toEqual(['All 4', 'On 2', 'Off 2'])
  expect(screen.getByText('slack · 2 tools · 1 always allowed')).toBeTruthy()
  expect(screen.getByText('Available in the desktop app')).toBeTruthy()

  // "desk" is part of "desktop", one of the words that find Computer Use, and no app matches it.
  find('desk')
  expect(screen.queryByText('Computer Use')).toBeTruthy()
  expect(names()).toEqual([])
  find('send')
  expect(screen.queryByText('Computer Use')).toBeNull()
  expect(names()).toEqual(['Use Team chat in this project'])
  find('nothing like it')
  expect(screen.getByText('Nothing matches your search')).toBeTruthy()
})

test('a refused switch goes back, and says so', async () => {
  await openTools()
  let refuse!: (reason: Error) => void
  // Takes the reject function out of the promise, so the test decides when the request fails and
  // can look at the switch before that.
  const refusal = new Promise<never>((_resolve, reject) => (refuse = reject))
  vi.spyOn(projectToolsApi, 'setIntegrationEnabled').mockReturnValue(refusal)
  const control = () => screen.getByRole('switch', { name: 'Use Team chat in this project' })
  fireEvent.click(control())
  // The switch has to move while the request is still open.
  await waitFor(() => expect(control().getAttribute('aria-checked')).toBe('false'))
  // Counted just before the refusal, so the one extra read expected below belongs to the failure.
  const reads = vi.mocked(projectToolsApi.getProfile).mock.calls.length
  await act(async () => refuse(new Error('no')))
  expect(screen.getByRole('alert').textContent).toBe('Failed to update integration enable — reverted.')
  expect(control().getAttribute('aria-checked')).toBe('true')
  expect(vi.mocked(projectToolsApi.getProfile).mock.calls.length).toBe(reads + 1)
})

test('a switch stays as it was put while the service still takes up the one before', async () => {
  await openTools()
  // Each entry lets the service take up one change: it writes to the stored profile first and
  // resolves after, so a read that follows sees that change and no later one.
  const takeUp: (() => void)[] = []
  vi.spyOn(projectToolsApi, 'setIntegrationEnabled').mockImplementation(
    (_project, changed, enabled) =>
      new Promise((resolve) =>
        takeUp.push(() => {
          profile.integrations.find(({ id }) => id === changed)!.enabled = enabled
          resolve(null)
        }),
      ),
  )
  const control = (name: string) => screen.getByRole('switch', { name: `Use ${name} in this project` })
  const states = () => ['Team chat', 'notion'].map((name) => control(name).getAttribute('aria-checked'))
  await act(async () => fireEvent.click(control('Team chat')))
  await act(async () => fireEvent.click(control('notion')))
  for (const answer of takeUp) {
    // After the first answer the stored profile still has notion off. A read at that moment must
    // not put its switch back, as its own request is still open. The loop also reaches entries
    // that are added while it runs.
    expect(states()).toEqual(['false', 'true'])
    await act(async () => answer())
  }
  expect(states()).toEqual(['false', 'true'])
})

// Refuses the first of two changes and leaves the second unanswered. Team chat returns to on,
// while notion keeps the on it was given, though the stored profile still says off.
test('a refused switch goes back alone', async () => {
  await openTools()
  const refusals: ((reason: Error) => void)[] = []
  vi.spyOn(projectToolsApi, 'setIntegrationEnabled').mockImplementation(
    () => new Promise((_resolve, reject) => refusals.push(reject)),
  )
  const control = (name: string) => screen.getByRole('switch', { name: `Use ${name} in this project` })
  await act(async () => fireEvent.click(control('Team chat')))
  await act(async () => fireEvent.click(control('notion')))
  await act(async () => refusals[0]!(new Error('no')))
  const states = ['Team chat', 'notion'].map((name) => control(name).getAttribute('aria-checked'))
  expect(states).toEqual(['true', 'true'])
})

test('a tool asks first until it is always allowed; what its owner has blocked offers no choice', async () => {
  await openTools()
  const allow = vi.spyOn(projectToolsApi, 'revokeAllowAlways').mockResolvedValue(null)
  find('send')
  const row = screen.getByRole('button', { name: /^Team chat/ })
  // fireEvent.click doesn't move the focus, but the panel remembers the focused element on
  // opening, so the row is focused by hand.
  row.focus()
  fireEvent.click(row)
  const choice = await screen.findByRole('group', { name: 'Send message permission' })
  expect(screen.getByText('Blocked by owner')).toBeTruthy()
  await act(async () => within(choice).getByRole('button', { name: 'Ask first' }).click())
  // Choosing Ask first on a pre-approved tool has to withdraw the standing approval, by project
  // and tool id.
  expect(allow).toHaveBeenCalledWith('P', 'send_message')

  fireEvent.click(screen.getByRole('button', { name: 'Back to apps' }))
  // The search for "send" still applies after going back, and the focus is on the row that opened
  // the app.
  expect(names()).toEqual(['Use Team chat in this project'])
  expect(document.activeElement).toBe(row)
})

test('Computer Use is installed first, then started when it is switched on', async () => {
  const installed = { platformSupported: true, installed: true, updateRequired: false, state: 'stopped' }
  // getStatus goes on saying that nothing is installed, so the switch can only come from the
  // status that install returns. start then fails and brings its own error text.
  const computerUse = {
    getStatus: vi.fn(async () => ({ ...installed, installed: false })),
    install: vi.fn(async () => ({ success: true, status: installed })),
    start: vi.fn(async () => ({ success: false, error: 'The driver is busy', status: installed })),
  }
  vi.stubGlobal('desktopBridge', { platform: 'linux', computerUse })
  vi.spyOn(projectToolsApi, 'setIntegrationEnabled').mockImplementation(async () => {
    // Index 1 is computer_use in the profile above.
    profile.integrations[1]!.enabled = true
  })
  await openTools()
  fireEvent.click(await screen.findByRole('button', { name: 'Install' }))
  const control = await screen.findByRole('switch', { name: 'Enable Computer Use for this project' })
  expect(control.getAttribute('aria-checked')).toBe('false')
  fireEvent.click(control)
  expect((await screen.findByRole('alert')).textContent).toBe('The driver is busy')
  // The project's setting stays on although the driver failed to start.
  await waitFor(() => expect(control.getAttribute('aria-checked')).toBe('true'))
})
