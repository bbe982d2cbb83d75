// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { useNavigate } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { workspaceSkillsApi } from '@/core/endpoints/skills'
import { playBackend, showPage } from '@/workspace/testing'
import { CreateSkillDialog } from './skill-dialogs'
import { useWorkspaceSkills } from './skills-list'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * Fills in the dialog and submits it, without waiting for the answer.
 */
const enterTea = () => {
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'tea' } })
  fireEvent.change(screen.getByLabelText('Description'), { target: { value: 'For tea' } })
  fireEvent.click(screen.getByRole('button', { name: 'Create skill' }))
}

// The backend copies `items` for each answer, so a list already handed out does not grow with the
// later push. The new skill can thus appear just by reading the list again.
it('lists a new skill of which only the answer got lost', async () => {
  const items: object[] = []
  playBackend({
    'GET /workspace-skills': () => ({ items: [...items] }),
    'POST /workspace-skills': () => {
      // Stored first, then the connection breaks: the skill exists, but the dialog sees an error.
      items.push({ slug: 'custom/tea', name: 'tea' })
      throw new TypeError('Failed to fetch')
    },
  })
  const page = showPage(() => useWorkspaceSkills(), {
    screen: <CreateSkillDialog open onOpenChange={vi.fn()} existingSkills={[]} />,
  })
  await waitFor(() => expect(page.value()).toEqual([]))
  enterTea()
  await screen.findByText(/Network error/)
  await waitFor(() => expect(page.value()).toMatchObject(items))
  // A repeated request would have pushed a second one.
  expect(items).toHaveLength(1)
})

it.each([
  ['opens a new skill', '/', '/skills/custom/tea'],
  ['leaves whoever has gone on meanwhile where they are', '/flows', '/flows'],
])('%s', async (_, wentTo, path) => {
  playBackend()
  // Holds the answer back until the user has moved on.
  let answer = () => {}
  vi.spyOn(workspaceSkillsApi, 'create').mockReturnValue(
    new Promise((resolve) => (answer = () => resolve({ slug: 'custom/tea', name: 'tea' }))),
  )
  const onOpenChange = vi.fn()
  // The rendered hook is `useNavigate` itself, so `page.value()` is the function that plays the
  // user's own navigation.
  const page = showPage(useNavigate, {
    screen: <CreateSkillDialog open onOpenChange={onOpenChange} existingSkills={[]} />,
  })
  enterTea()
  // Comes before `answer()`, so the dialog learns of its success when the user may already be
  // elsewhere. It closes in both cases, but opens the new skill just in the first.
  await act(async () => page.value()(wentTo))
  answer()
  await waitFor(() => expect(onOpenChange).toHaveBeenCalledWith(false))
  // Whatever page it opens, it opens by now.
  await act(async () => {})
  await waitFor(() => expect(page.path()).toBe(path))
})
