/*
 * Checks over HTTP how a deactivation, an invitation and a project's member list change what a
 * person can reach. Each test starts a workspace of its own and passes what signIn returns to
 * call, so that the request is made as that person. The steps build on each other, because every
 * change stays in force for the requests after it. Where people should notice a change at once,
 * listen opens a live connection first.
 */
import { expect, test } from 'vitest'

import { startWorkspace } from '../testing'

const YARA = 'yara@northwind.example'
const JONAS = 'jonas@northwind.example'

test('a deactivated member is shut out of that workspace with the words that the pages look for', async () => {
  const { call, signIn, listen } = await startWorkspace()
  const [yara, jonas] = [await signIn(YARA), await signIn(JONAS)]
  const { socket } = await listen(jonas)
  // Registered before the deactivation, so that the close event cannot slip by and leave the await
  // below hanging.
  const closed = new Promise((resolve) => socket.once('close', resolve))
  const status = (userId: string) => `/api/users/${userId}/status`
  // Jonas may not change even his own status; the same request from Yara succeeds on the next
  // line.
  expect((await call(status(yara.userId), jonas, { deactivated: true }, 'PUT')).status).toBe(403)
  expect((await call(status(jonas.userId), yara, { deactivated: true }, 'PUT')).status).toBe(200)
  await closed
  const refused = await call('/api/projects', jonas)
  // Both phrases have to appear, and in this order.
  expect(refused).toMatchObject({
    status: 403,
    body: { error: expect.stringMatching(/deactivated.*from this organization/) },
  })
  // Sent without a workspace: the deactivation closes Northwind to him, while his account and
  // token go on working.
  expect((await call('/api/auth/me', { token: jonas.token })).status).toBe(200)
})

test('an invitation works once, for its own address, and brings the person in', async () => {
  const { call, signIn } = await startWorkspace()
  const yara = await signIn(YARA)
  const { invite, invite_url } = (
    await call('/api/orgs/invites', yara, { email: 'ravi@harborsupply.example' })
  ).body
  expect(invite_url).toBe(`http://localhost:3001/invite?invite=${invite.token}`)
  const token = invite.token
  // Asked without signing in, as somebody who has just opened the link would.
  const resolved = await call(`/api/orgs/invites/resolve?token=${token}`)
  expect(resolved.body).toEqual({
    company_name: 'Northwind',
    email: 'ravi@harborsupply.example',
    account_exists: true,
  })

  const ravi = await signIn('ravi@harborsupply.example', 'Harbor Supply')
  const hanna = await signIn('hanna@harborsupply.example', 'Harbor Supply')
  // The refused attempt must not use the invitation up, or Ravi's join on the next line would
  // fail.
  expect((await call('/api/orgs/join', hanna, { token })).status).toBe(403)
  expect((await call('/api/orgs/join', ravi, { token })).body.company.name).toBe('Northwind')
  // Being a member by now does not help: a used invitation is no longer found.
  expect((await call('/api/orgs/join', ravi, { token })).status).toBe(404)
})

test('people hear at once of projects that appear for them, and find only their own', async () => {
  const { call, signIn, listen } = await startWorkspace()
  const [yara, jonas] = [await signIn(YARA), await signIn(JONAS)]
  const window = await listen(jonas)
  const project = (await call('/api/projects', yara, { name: 'Trade fair' })).body
  // 403 and not 404, because the project is in his own workspace and he is merely not a member of
  // it.
  expect((await call(`/api/projects/${project.id}`, jonas)).status).toBe(403)
  const users = [yara, jonas].map(({ userId }) => ({ user_id: userId }))
  await call(`/api/projects/${project.id}/members`, yara, { users, groups: [] }, 'PUT')
  // The connection was opened before the project existed, so this message can only come from the
  // change of members.
  expect((await window.next('project_added')).project.name).toBe('Trade fair')
  expect((await call(`/api/projects/${project.id}`, jonas)).body.name).toBe('Trade fair')

  const found = async (person: typeof yara) => (await call('/api/search?q=photo+studio', person)).body
  expect((await found(yara)).messages[0].highlight.content[0]).toContain('<em>photo</em> <em>studio</em>')
  // The same query finds nothing for Jonas, though both are in one workspace: results depend on
  // who asks.
  expect((await found(jonas)).total).toBe(0)
})
