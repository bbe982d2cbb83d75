// @vitest-environment happy-dom
import { act, cleanup, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { authState } from '@/core/accounts/auth-state'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { Project } from '@/core/records'
import type { DashboardOutletContext, NewAgentOutcome } from '@/workspace/outlet-context'
import { Toaster } from '@/ui/toaster'
import { InShell, loseProjects, playBackend, showPage } from '@/workspace/testing'
import { DashboardHome } from './dashboard-home'

/**
 * The async act also waits for promises that the click sets off, so state set after them is in
 * place when this resolves.
 */
const press = (button: HTMLElement) => act(async () => button.click())
const project = (id: string, is_personal = false) => ({ id, name: id, is_personal }) as Project
/**
 * The personal project has the name that sorts last, so finding it chosen at first shows that
 * personal projects come before the others.
 */
const [storefront, hiring, mine] = [project('Storefront'), project('Hiring'), project('Zed', true)]

afterEach(() => {
  cleanup()
  localStorage.clear()
})

/**
 * Mounts the home page with a mocked `openNewAgent`. Calling it again after a cleanup stands for
 * coming back to the page, with stored drafts still there.
 */
function openHome() {
  const openNewAgent = vi.fn<DashboardOutletContext['openNewAgent']>()
  showPage(() => null, {
    projects: [storefront, hiring, mine],
    screen: (
      <InShell shell={{ openNewAgent }}>
        <DashboardHome />
      </InShell>
    ),
  })
  return {
    openNewAgent,
    field: screen.getByRole('textbox'),
    start: screen.getByRole('button', { name: 'Start agent' }),
    // Presses a starter prompt, which puts its words into the field.
    ask: () => press(screen.getByRole('button', { name: 'What should we work on next?' })),
    // Writes straight to the query cache, so the list changes under the mounted page without a
    // request.
    setProjects: (...projects: Project[]) =>
      act(() => void queryClient.setQueryData(queryKeys.projects.all('W'), projects)),
  }
}

test('two presses start one agent, whose text is in sight until its page is', async () => {
  const { openNewAgent, field, start, ask } = openHome()
  await ask()
  const text = 'What should we work on next?'
  expect(field.textContent).toBe(text)
  // The promise's executor runs at once, so `answer` is assigned before anything uses it, and the
  // test decides when the start ends.
  let answer!: (outcome: NewAgentOutcome) => void
  openNewAgent.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  // Both presses come while the first request is still open; the second must not make another
  // call.
  for (let presses = 0; presses < 2; presses++) act(() => start.click())
  await vi.waitFor(() => expect(openNewAgent).toHaveBeenCalledOnce())
  expect(openNewAgent).toHaveBeenCalledWith(expect.objectContaining({ projectId: 'Zed', message: text }))
  await act(async () => answer({ started: false, reason: 'The project is not ready' }))
  expect(screen.getByRole('alert').textContent).toBe('The project is not ready')
  expect(field.textContent).toBe(text)

  openNewAgent.mockResolvedValueOnce({ started: true })
  await press(start)
  expect(screen.queryByRole('alert')).toBeNull()
  // The draft is already cleared by now, so this text comes from what the page remembers of the
  // running start.
  expect(field.textContent).toBe(text)
  const { isAwaited } = openNewAgent.mock.lastCall![0]!
  expect(isAwaited!()).toBe(true)
  cleanup()
  // Unmounting ends the wait, so a late answer can tell that nobody is on the page for it.
  expect(isAwaited!()).toBe(false)
  expect(openHome().field.textContent).toBe('')
})

test('whoever has gone on learns that no agent was started, and finds the message', async () => {
  const { openNewAgent, start, ask } = openHome()
  await ask()
  let answer!: (outcome: NewAgentOutcome) => void
  openNewAgent.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  await press(start)
  cleanup()
  // The home page is gone and just the toaster is mounted, so the reason can only appear as a
  // toast.
  showPage(() => null, { screen: <Toaster /> })
  await act(async () => answer({ started: false, reason: 'Out of credits' }))
  expect(await screen.findByText('Out of credits')).toBeTruthy()
  const { start: again, openNewAgent: openAgain, field } = openHome()
  expect(field.textContent).toBe('What should we work on next?')

  openAgain.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  await press(again)
  cleanup()
  showPage(() => null, { screen: <Toaster /> })
  // Leaving the workspace while the request runs must keep its failure quiet, unlike the case
  // above.
  act(() => authState.setState({ activeWorkspaceId: 'W2' }))
  await act(async () => answer({ started: false, reason: 'Aborted' }))
  expect(screen.queryByText('Aborted')).toBeNull()
})

test('each project keeps its own text, also when the chosen one is gone for a while', async () => {
  const { field, ask, setProjects } = openHome()
  await ask()
  setProjects(storefront, hiring)
  // With the personal project gone, the first by name takes its place, and its own draft is empty.
  expect(screen.getByRole('combobox', { name: 'Project' }).textContent).toBe('Hiring')
  expect(field.textContent).toBe('')
  setProjects()
  expect(screen.getByText('Create a project to get started')).toBeTruthy()
  expect(field.getAttribute('aria-disabled')).toBe('true')
  // The personal project is first again, and its text was kept under its own key all along.
  setProjects(hiring, mine)
  expect(field.textContent).toBe('What should we work on next?')
})

test('projects that could not be read are not said to be missing, and can be asked for again', async () => {
  // Played before the page opens, so that the later retry has an answer to get.
  playBackend({ 'GET /projects': [mine] })
  openHome()
  await loseProjects()
  expect(screen.queryByText('Create a project to get started')).toBeNull()
  expect(screen.getByRole('alert').textContent).toContain("Couldn't load projects")
  await press(screen.getByRole('button', { name: 'Try again' }))
  expect((await screen.findByRole('combobox', { name: 'Project' })).textContent).toBe('Zed')
})
