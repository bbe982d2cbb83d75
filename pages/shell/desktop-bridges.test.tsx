// @vitest-environment happy-dom
import { renderHook } from '@testing-library/react'
import { MemoryRouter, useLocation } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import type { AppCommand } from '@host/bridge'
import type { AgentThread, Project } from '@/core/records'
import { trayMenuData, useAppCommands, useDesktopTrayBridge } from './desktop-bridges'

// The bridge is a global, so one left behind would reach into the next test.
afterEach(() => vi.unstubAllGlobals())

/**
 * Seven, to exceed the five that the tray is expected to list. The second has a blank name and
 * must come out as "Untitled project".
 */
const projects = Array.from(
  { length: 7 },
  (_, n) => ({ id: `p${n}`, name: n === 1 ? '  ' : `Project ${n}` }) as Project,
)
/**
 * `hour` has to be a single digit, as the zero before it is fixed.
 */
const thread = (id: string, hour: number, members: Partial<AgentThread> = {}) =>
  ({
    id,
    title: id,
    last_message_at: `2026-01-01T0${hour}:00:00Z`,
    project_id: 'p1',
    ...members,
  }) as AgentThread

it('tells the tray the latest agents and the first projects, and how many there are', () => {
  // Without a message or a session, and created long ago, it is the kind of thread that the tray
  // leaves out.
  const draft = {
    title: 'New agent',
    last_message_at: null,
    session_id: '',
    created_at: '2026-01-01T00:00:00Z',
  }
  const data = trayMenuData({
    projects,
    projectAgentsByProjectId: {
      p0: [thread('newest', 9, { project_id: '' }), thread('old', 1), thread('draft', 0, draft)],
      p1: [thread('b', 8), thread('c', 7), thread('d', 6), thread('e', 5)],
    },
    workspaceName: 'Northwind',
  })
  // `newest` has an empty project id and takes p0 from the key of its list. `old`, at one o'clock,
  // would be the sixth entry and is cut off.
  expect(data.agents.map(({ title, projectId }) => `${title} ${projectId}`)).toEqual([
    'newest p0',
    'b p1',
    'c p1',
    'd p1',
    'e p1',
  ])
  expect(data.projects.map(({ name }) => name)).toEqual([
    'Project 0',
    'Untitled project',
    'Project 2',
    'Project 3',
    'Project 4',
  ])
  // The totals count what the cut leaves out: of seven threads only the draft is missing, which
  // makes six.
  expect(data).toMatchObject({ agentTotal: 6, projectTotal: 7, workspaceName: 'Northwind' })
})

it('follows the desktop to the pages that it asks for, and leaves its tray empty', () => {
  let open: (path: unknown) => void = () => {}
  const tray = { setTrayMenuData: vi.fn(), setTrayUnreadCount: vi.fn() }
  vi.stubGlobal('desktopBridge', {
    ...tray,
    // Keeps the listener, so that the test can play the desktop. The function returned stands for
    // the unsubscribing.
    onAppNavigate: (listener: typeof open) => ((open = listener), () => {}),
  })
  const content = { projects, projectAgentsByProjectId: {}, workspaceName: 'Northwind', unreadCount: 3 }
  const { result, rerender, unmount } = renderHook(
    () => {
      useDesktopTrayBridge(content)
      return useLocation().pathname
    },
    { wrapper: MemoryRouter },
  )
  // The rows share one router and build on each other: the empty path and the number must leave
  // the page of the first row in place, and that row also shows that a missing slash is added.
  for (const [path, shown] of [
    ['p/a/b', '/p/a/b'],
    ['', '/p/a/b'],
    [7, '/p/a/b'],
    ['/flows', '/flows'],
  ]) {
    open(path)
    // The listener is called from outside React, so this makes sure the new location is rendered
    // before it is read.
    rerender()
    expect(result.current).toBe(shown)
  }
  expect(tray.setTrayUnreadCount).toHaveBeenLastCalledWith(3)

  unmount()
  expect(tray.setTrayMenuData).toHaveBeenLastCalledWith({
    agents: [],
    projects: [],
    agentTotal: 0,
    projectTotal: 0,
  })
  expect(tray.setTrayUnreadCount).toHaveBeenLastCalledWith(0)
})

it('runs the latest actions for the desktop’s menu', () => {
  let command: (name: AppCommand) => void = () => {}
  vi.stubGlobal('desktopBridge', {
    onAppCommand: (listener: typeof command) => ((command = listener), () => {}),
  })
  const done: string[] = []
  // Each action records its round, which shows whose version ran.
  const actions = (round: string) => ({
    openSearch: () => done.push(`search ${round}`),
    toggleSidebar: () => done.push(`sidebar ${round}`),
    goBack: () => done.push(`back ${round}`),
    goForward: () => done.push(`forward ${round}`),
  })
  const { rerender } = renderHook(({ round }) => useAppCommands(actions(round)), {
    initialProps: { round: '1' },
  })
  command('search')
  rerender({ round: '2' })
  // The listener was registered in round 1 but must run the actions of round 2. `unknown` has no
  // command and must leave no entry.
  for (const name of ['toggle-sidebar', 'go-back', 'unknown', 'go-forward']) command(name as AppCommand)
  expect(done).toEqual(['search 1', 'sidebar 2', 'back 2', 'forward 2'])
})
