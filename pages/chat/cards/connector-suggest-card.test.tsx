// @vitest-environment happy-dom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import type { McpServerConfig } from '@/core/records'
import { playBackend } from '@/workspace/testing'
import { AskCard } from './ask-card'
import { askWith, policyWith, showCard } from './testing'

afterEach(cleanup)

it('sets a tool server up with a key, without leaving the conversation', async () => {
  const server = { id: 's', name: 'render', config: { transport: 'remote', url: 'https://x.example/' } }
  // Empty at first, so the card offers the setup. Only the trust request fills it, so the row
  // can't turn ready before that.
  let list: Partial<McpServerConfig>[] = []
  const { written } = playBackend({
    'GET /mcp-servers': () => list,
    'POST /keys': { id: 'k', name: 'RENDER_API_KEY' },
    'POST /mcp-servers': server,
    'PUT /mcp-servers/s': { ...server, enabled: true },
    'POST /mcp-servers/s/trust': () => {
      list = [{ ...server, enabled: true, trusted: true } as McpServerConfig]
      return {}
    },
    'POST /tool-calls/call/respond': policyWith({ kind: 'ask', status: 'completed', revision: 3 }),
  })
  // Mounts a fresh card each time, so nothing of the first one's React state reaches the second.
  const show = () =>
    showCard(askWith({ connector_ids: ['mcp:render'] }), (policy) => <AskCard policy={policy} />)
  show()
  fireEvent.click(await screen.findByRole('button', { name: 'Set up Render' }))
  fireEvent.change(screen.getByLabelText('API key'), { target: { value: 'typed' } })
  // A look at the secrets leads to another page.
  cleanup()
  show()
  // The name must match exactly. A row's button would be called 'Connect Render', so this one
  // belongs to the form, which has come back without another press on "Set up".
  fireEvent.click(await screen.findByRole('button', { name: 'Connect' }))
  // Nobody presses "Continue": the card answers by itself once the server is ready.
  await waitFor(() => expect(written().at(-1)).toContain('/respond {"answer":"Done"'))
  // The typed key goes out in a single request, although the card was mounted twice.
  expect(written().filter((call) => call.includes('typed'))).toHaveLength(1)
})
