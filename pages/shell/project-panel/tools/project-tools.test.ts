/*
 * Feeds hand-made records to two pure functions and checks how tools are spread over connections
 * and which line of text a computer-use status gives.
 */
import { expect, test } from 'vitest'
import type { ProjectTool } from '@/core/endpoints/project-tools'
import { computerUseStatusText, groupToolsByConnection } from './project-tools'

test('tools are dealt out to the connections of their service', () => {
  const tool = (name: string, provider: string) => ({ name, provider }) as ProjectTool
  const groups = groupToolsByConnection(
    [
      { id: 'c1', provider: 'Slack', label: 'Work' },
      { id: 'c2', provider: 'slack', label: ' ' },
    ],
    [tool('1', 'slack'), tool('2', 'slack'), tool('3', 'SLACK'), tool('4', 'Github')],
  )
  // The slack tools have the places 0, 1 and 2 whatever the case of their provider, so c1 takes
  // places 0 and 2 and c2 takes place 1. Nobody connected Github, so its tool lands in an extra
  // group at the end.
  expect(groups.map(({ id, tools }) => [id, tools.map(({ name }) => name).join()])).toEqual([
    ['c1', '1,3'],
    ['c2', '2'],
    ['__unmatched-Github', '4'],
  ])
})

test('one line tells what computer use still needs', () => {
  const permissions = { required: true, accessibility: true, screenRecording: false }
  expect(computerUseStatusText({ platformSupported: false }, true)).toBe('macOS and Linux only')
  expect(computerUseStatusText(null, true)).toBe('Install to let the agent control desktop apps')
  expect(computerUseStatusText({ installed: true, permissions }, true)).toBe(
    'Needs Screen Recording permission',
  )
  expect(computerUseStatusText({ installed: true }, false)).toBe('Installed — disabled for this project')
})
