// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { storeAccountSession } from '@/core/accounts/sessions'
import { callWith, operations } from '@/core/endpoints/testing'
import * as resources from './resources'
import { createRouter } from './http/router'

/** No screen asks for these yet. Whoever writes one that does gives them a call here. */
const unasked = new Set([
  'canvasesApi.versions',
  'gitProvidersApi.list',
  'gitProvidersApi.listConnections',
  'gitProvidersApi.listRepositories',
  'integrationConnectionsApi.update',
  'integrationsApi.install',
  'integrationsApi.installOauth',
  'integrationsApi.listShares',
  'integrationsApi.reassign',
  'jamsApi.updateMediaState',
  'memoryConnectorsApi.createConnector',
  'memoryConnectorsApi.deleteConnector',
  'memoryConnectorsApi.getConnectorStatus',
  'memoryConnectorsApi.syncConnector',
  'nangoApi.listConnections',
  'orgsApi.list',
  'secretsApi.get',
  'taskApprovalsApi.list',
  'tasksApi.create',
  'tasksApi.delete',
  'tasksApi.get',
  'tasksApi.update',
  'tasksApi.updatePosition',
  'usersApi.createRole',
  'usersApi.deleteRole',
  'usersApi.listRoles',
  'usersApi.updateRole',
  'workspaceSkillsApi.getContent',
])

// Checks both directions at once: each operation in the tables must be sent to a path that the
// router knows, unless it stands in unasked, and what stands in unasked must not be answered.
it('has a call for every operation of the pages’ endpoint tables that a screen asks for', async () => {
  const user = { sub: 'ann', email: 'ann@x.example', name: 'Ann' }
  storeAccountSession({ token: 'mine', expiresAt: 0, user })
  const sent: string[] = []
  vi.stubGlobal('fetch', (url: string, { method }: RequestInit) => {
    // Keeps the method and the path behind /api without its query, so GET on /api/tasks/x?limit=5
    // becomes "GET /tasks/x".
    sent.push(`${method} ${/(?<=\/api)[^?]*/.exec(url)?.[0]}`)
    return Promise.resolve(Response.json({}))
  })
  const route = createRouter(Object.values(resources).flat())
  const missing: Record<string, string[]> = {}
  for (const [name, run] of operations) {
    // Emptied in place, because the fetch stub holds on to this very array.
    sent.length = 0
    await callWith('x', run)
    // The length matters: every() is true for an empty list, so an operation that sends nothing
    // would count as answered.
    const isAnswered =
      sent.length > 0 && sent.every((request) => route(...(request.split(' ') as [string, string])))
    // Equal values are the two bad cases: answered though listed, or neither answered nor listed.
    // The copy outlives the next clearing of sent.
    if (isAnswered === unasked.has(name)) missing[name] = [...sent]
  }
  expect(missing).toEqual({})
  // Without operations the loop would pass with nothing checked.
  expect(operations.size).toBeGreaterThan(0)
  vi.unstubAllGlobals()
})
