// @vitest-environment happy-dom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { topicWebhooksApi } from '@/core/endpoints/topics'
import { queryClient } from '@/core/query/query-cache'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { Toaster } from '@/ui/toaster'
import { gatewayPage, playBackend, showPage } from '@/workspace/testing'
import { IncomingWebhooksSection } from './incoming-webhooks-section'

// The query cache is shared by the whole module, so a list left in it would reach the next test.
// The store of new addresses isn't emptied here: a test that creates a webhook with a URL has to
// dismiss it with Done, since they all use the same target id.
afterEach(() => {
  cleanup()
  queryClient.removeQueries()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const URL_ONCE = 'https://hooks.example/secret'
/**
 * The backend has to be played before this is called, because the section asks for its list as
 * soon as it is rendered.
 */
const show = () => {
  const section = (
    <ThemeModeProvider>
      <IncomingWebhooksSection target={{ id: 'T' }} />
      <Toaster />
    </ThemeModeProvider>
  )
  showPage(() => null, { screen: section })
}

it('shows a new address at once and only once, however late the list is', async () => {
  const { written } = playBackend({ 'POST /topics/T/webhooks': { id: 'w', name: 'Build', url: URL_ONCE } })
  show()
  fireEvent.click(await screen.findByRole('button', { name: 'Add webhook' }))
  // The spaces are there to be trimmed: the request expected below has "Build".
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: ' Build ' } })
  // From here on the list never arrives. It is replaced only after the first load, which the add
  // button needed, so the address can't be waiting for the list to be read again.
  vi.spyOn(topicWebhooksApi, 'list').mockReturnValue(new Promise(() => {}))
  fireEvent.click(screen.getByRole('button', { name: 'Create webhook' }))
  await screen.findByText(URL_ONCE)
  expect(written()).toEqual([
    'POST /topics/T/webhooks {"name":"Build","icon_emoji":"","icon_url":"","notify_members":false}',
  ])
  // Done empties the store; opening the form again would otherwise bring the address back in its
  // place.
  fireEvent.click(screen.getByRole('button', { name: 'Done' }))
  fireEvent.click(screen.getByRole('button', { name: 'Add webhook' }))
  expect(document.body.textContent).not.toContain(URL_ONCE)
})

it('still shows a new address to whoever has left while the webhook was made', async () => {
  playBackend({ 'POST /topics/T/webhooks': { id: 'w', name: 'Build', url: URL_ONCE } })
  show()
  fireEvent.click(await screen.findByRole('button', { name: 'Add webhook' }))
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'Build' } })
  fireEvent.click(screen.getByRole('button', { name: 'Create webhook' }))
  // Unmounts the section while the request is under way. The second `show` starts with fresh
  // component state, so the address can only come from the store outside it.
  cleanup()
  show()
  await screen.findByText(URL_ONCE)
  fireEvent.click(screen.getByRole('button', { name: 'Done' }))
  expect(screen.queryByRole('dialog')).toBeNull()
})

it('says so when a webhook was made but its address did not arrive', async () => {
  // The answer has no `url`, which makes the mutation throw its own message although the creation
  // succeeded.
  playBackend({ 'POST /topics/T/webhooks': { id: 'w', name: 'Build' } })
  show()
  fireEvent.click(await screen.findByRole('button', { name: 'Add webhook' }))
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'Build' } })
  fireEvent.click(screen.getByRole('button', { name: 'Create webhook' }))
  expect((await screen.findByRole('alert')).textContent).toContain('its URL did not arrive')
})

it('pauses a webhook of which the service tells little, before and after', async () => {
  // Without `enabled` the webhook counts as active, so its menu offers Pause. The PATCH answers
  // with null, which leaves the list that is read afterwards as the only source of the paused
  // state.
  let webhook: object = { id: 'w', name: 'Build', icon_url: 'https://x.example/gone.png' }
  playBackend({
    'GET /topics/T/webhooks': () => ({ webhooks: [webhook] }),
    'PATCH /topics/T/webhooks/w': () => {
      webhook = { ...webhook, enabled: false }
      return null
    },
  })
  show()
  const row = await screen.findByRole('button', { name: 'Edit webhook Build' })
  // The failed load is fired by hand, after which the row falls back from the image to the icon.
  fireEvent.error(row.querySelector('img')!)
  expect(row.querySelector('img')).toBeNull()
  fireEvent.keyDown(screen.getByRole('button', { name: 'More actions for Build' }), { key: 'Enter' })
  fireEvent.click(screen.getByRole('menuitem', { name: 'Pause' }))
  await screen.findByText('Paused ·')
  expect(screen.queryByRole('alert')).toBeNull()
})

it('lists a webhook no longer that is gone, though the answer to that got lost', async () => {
  let webhooks = [{ id: 'w', name: 'Build' }]
  playBackend({
    'GET /topics/T/webhooks': () => ({ webhooks }),
    'DELETE /topics/T/webhooks/w': () => {
      // The deletion takes effect before the connection breaks, so the user sees an error and yet
      // the list has to be read again to become empty.
      webhooks = []
      throw new TypeError('Failed to fetch')
    },
  })
  show()
  fireEvent.keyDown(await screen.findByRole('button', { name: 'More actions for Build' }), { key: 'Enter' })
  // This is the item in the menu; the button of the same name afterwards belongs to the confirm
  // dialog.
  fireEvent.click(screen.getByRole('menuitem', { name: 'Delete' }))
  fireEvent.click(await screen.findByRole('button', { name: 'Delete' }))
  await screen.findByText(/Network error/)
  expect(await screen.findByText('No webhooks yet')).toBeTruthy()
})

it('saves of a webhook what was edited, and leaves it paused by somebody else', async () => {
  let webhook = { id: 'w', name: 'Build', enabled: true }
  const { written } = playBackend({
    'GET /topics/T/webhooks': () => ({ webhooks: [webhook] }),
    'PATCH /topics/T/webhooks/w': {},
  })
  show()
  fireEvent.click(await screen.findByRole('button', { name: 'Edit webhook Build' }))
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'Builds' } })
  // Changes the record on the service while the dialog is open. Saving reads it again, so the
  // request carries the edited name "Builds" together with the other person's `enabled: false`,
  // not the true that the dialog opened with.
  webhook = { ...webhook, enabled: false }
  fireEvent.click(screen.getByRole('button', { name: 'Save changes' }))
  // The dialog closes once the save is through, so the request has been written by then.
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(written()).toEqual([
    'PATCH /topics/T/webhooks/w {"name":"Builds","icon_emoji":"","icon_url":"","notify_members":false,"enabled":false}',
  ])
})

it('says in words of its own what a gateway keeps from the service', async () => {
  // Both writes get a gateway's page for an answer, so the texts have to come from `unexplained`:
  // that of the update below the list, that of the creation inside the add dialog.
  playBackend({
    'GET /topics/T/webhooks': { webhooks: [{ id: 'w', name: 'Build' }] },
    'PATCH /topics/T/webhooks/w': gatewayPage,
    'POST /topics/T/webhooks': gatewayPage,
  })
  show()
  fireEvent.keyDown(await screen.findByRole('button', { name: 'More actions for Build' }), { key: 'Enter' })
  fireEvent.click(screen.getByRole('menuitem', { name: 'Pause' }))
  await screen.findByText("Couldn't change the webhook. Try again.")
  fireEvent.click(screen.getByRole('button', { name: 'Add' }))
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'Deploys' } })
  fireEvent.click(screen.getByRole('button', { name: 'Create webhook' }))
  expect(await screen.findByText("Couldn't create the webhook. Try again.")).toBeTruthy()
})

it('says that the list could not be read', async () => {
  // The failed list is named after the `name` given to `LoadedList`.
  playBackend({ 'GET /topics/T/webhooks': gatewayPage })
  show()
  expect(await screen.findByText("Couldn't load webhooks")).toBeTruthy()
})
