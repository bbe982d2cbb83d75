// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { useDiscussionPanelStore } from '@/chat/place/discussion-panel'
import { PlayedBackend } from '@/chat/engine/testing'
import { discussionsApi, type MessageDiscussion } from '@/core/endpoints/discussions'
import { chatFilesApi } from '@/core/endpoints/chat-files'
import { messagesApi } from '@/core/endpoints/messages'
import { queryClient } from '@/core/query/query-cache'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { WebSocketProvider } from '@/core/realtime/web-socket-provider'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { AtomRegistryProvider } from '@/core/atom-registry'
import type { CurrentUser } from '@/core/records'
import { TooltipProvider } from '@/ui/tooltip'
import { DiscussionPanel } from './discussion-panel'
import { excerptLine } from './discussion-excerpt'

// The query client and local storage outlive a single test, so a cached discussion or a stored
// width would otherwise reach the next one. The panel store is not reset here, which is why each
// panel test opens its own message.
afterEach(() => {
  cleanup()
  localStorage.clear()
  queryClient.removeQueries()
  vi.restoreAllMocks()
})

// The first case covers blank lines before the text, a heading mark and inline marks at once. The
// last one holds the rule that a dash without a space after it is part of the text.
test.each([
  ['\n\n## **Checkout** is `slow`', 'Checkout is slow'],
  ['> quoted\nmore', 'quoted'],
  ['- one\n- two', 'one'],
  ['-5 degrees', '-5 degrees'],
])('%j begins with "%s"', (content, line) => {
  expect(excerptLine(content)).toEqual([{ kind: 'text', text: line }])
})

const discussion: MessageDiscussion = {
  thread_id: 'D',
  project_id: 'P',
  session_id: 'D-session',
  anchor_thread_id: 'T',
  anchor_message_id: 'M',
  anchor: { role: 'user', sender_user_id: 'gone', sender_name: 'Ines', content: '# Checkout' },
  reply_count: 0,
}

/**
 * Only these fields are filled in and the cast hides the rest, so a component that reads another
 * one gets undefined.
 */
const account = {
  activeWorkspaceId: 'W',
  isSwitchingWorkspace: false,
  dbUser: { id: 'me' } as CurrentUser,
} as AuthContextValue

/**
 * A function, so that one test can unmount the panel and mount it anew.
 */
const showPanel = () =>
  render(
    <MemoryRouter>
      <AtomRegistryProvider>
        <AuthContext value={account}>
          <ThemeModeProvider>
            <WebSocketProvider>
              <TooltipProvider>
                <DiscussionPanel />
              </TooltipProvider>
            </WebSocketProvider>
          </ThemeModeProvider>
        </AuthContext>
      </AtomRegistryProvider>
    </MemoryRouter>,
  )

test('a reply whose file was not stored comes back with the reason, and is kept until it is sent', async () => {
  vi.spyOn(discussionsApi, 'open').mockResolvedValue(discussion)
  vi.spyOn(messagesApi, 'listByThread').mockResolvedValue({ messages: [] })
  vi.spyOn(messagesApi, 'listThreadToolCalls').mockResolvedValue([])
  // The upload is what fails here; its message must turn up in the alert.
  vi.spyOn(chatFilesApi, 'uploadChatFiles').mockRejectedValue(new Error('The disk is full'))
  // The page's own connection, which nobody has asked for here, lets go of the played one.
  vi.spyOn(socketRegistry, 'reset').mockReturnValue()
  // Opened before rendering, so the panel has its message id from the first render.
  useDiscussionPanelStore.getState().open('T', 'M')
  showPanel()
  expect(await screen.findByText('Discuss this message')).toBeTruthy()
  const backend = new PlayedBackend()
  act(() => backend.connect())
  const field = await screen.findByRole('textbox', { name: /^Reply/ })
  // The field's text is its `textContent`, not a value, so it is set by hand and the input event
  // then announces it.
  await act(async () => {
    field.textContent = 'See this'
    fireEvent.input(field)
  })
  const file = new File(['x'], 'x.txt')
  fireEvent.change(screen.getByLabelText('Files to attach'), { target: { files: [file] } })
  // The async act lets the rejected upload settle before the alert is looked for.
  await act(async () => fireEvent.keyDown(field, { key: 'Enter' }))
  await waitFor(() =>
    expect(screen.getByRole('alert').textContent).toContain('Failed to send: The disk is full'),
  )
  expect(field.textContent).toBe('See this')
  expect(screen.getByText('x.txt')).toBeTruthy()

  // A look at somebody's profile takes the panel's place for a while.
  cleanup()
  // The store still holds the message and the storage has not been cleared, so this second mount
  // must find the unsent text again.
  showPanel()
  expect((await screen.findByRole('textbox', { name: /^Reply/ })).textContent).toBe('See this')
  act(() => backend.lose())
})

test('the edge widens the panel by keys, and closes it', () => {
  // The resize rail is rendered only while the panel does not cover the page, so the window has to
  // be wide enough for both.
  Object.assign(window, { innerWidth: 1600 })
  // Five below the maximum, so that one key press runs into the limit: the panel stops at 960, and
  // the next press takes 12 off, which gives 948.
  localStorage.setItem('orvel:discussion-panel-width', '955')
  vi.spyOn(discussionsApi, 'open').mockResolvedValue(discussion)
  useDiscussionPanelStore.getState().open('T', 'M')
  showPanel()
  const edge = screen.getByRole('separator')
  fireEvent.keyDown(edge, { key: 'ArrowLeft' })
  expect(edge.getAttribute('aria-valuenow')).toBe('960')
  fireEvent.keyDown(edge, { key: 'ArrowRight' })
  expect(localStorage.getItem('orvel:discussion-panel-width')).toBe('948')
  fireEvent.keyDown(edge, { key: 'Enter' })
  expect(useDiscussionPanelStore.getState().messageId).toBeNull()
})

test('dragged too narrow the panel closes, and until then stays beside the page', async () => {
  Object.assign(window, { innerWidth: 1600 })
  vi.spyOn(discussionsApi, 'open').mockResolvedValue(discussion)
  useDiscussionPanelStore.getState().open('T', 'M')
  showPanel()
  const edge = screen.getByRole('separator')
  // With nothing stored the panel is 420 wide, so its left edge lies at 1600 - 420 = 1180. Moving
  // 120 to the right leaves 300, which is under the minimum of 320.
  fireEvent.pointerDown(edge, { clientX: 1180, pointerId: 1 })
  fireEvent.pointerMove(window, { clientX: 1300, pointerId: 1 })
  await vi.waitFor(() => expect(edge.getAttribute('aria-valuenow')).toBe('300'))
  // Being under the minimum does not close the panel while the pointer is still down.
  expect(edge.isConnected).toBe(true)
  fireEvent.pointerUp(window, { pointerId: 1 })
  // The minimum is stored rather than the 300 it was dragged to, so the panel does not reopen too
  // narrow.
  expect(localStorage.getItem('orvel:discussion-panel-width')).toBe('320')
  expect(useDiscussionPanelStore.getState().messageId).toBeNull()
})
