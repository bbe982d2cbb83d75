// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { storeAccountSession } from '@/core/accounts/sessions'
import { callWith, operations } from '@/core/endpoints/testing'
import { resources } from './resources'
import { createRouter } from './http/router'

it('has a call for every operation of the pages’ endpoint tables', async () => {
  const user = { sub: 'ann', email: 'ann@x.example', name: 'Ann' }
  storeAccountSession({ token: 'mine', expiresAt: 0, user })
  const sent: string[] = []
  vi.stubGlobal('fetch', (url: string, { method }: RequestInit) => {
    sent.push(`${method} ${/(?<=\/api)[^?]*/.exec(url)?.[0]}`)
    return Promise.resolve(Response.json({}))
  })
  const route = createRouter(resources)
  const missing: Record<string, string[]> = {}
  for (const [name, run] of operations) {
    sent.length = 0
    await callWith('x', run)
    const isAnswered =
      sent.length > 0 && sent.every((request) => route(...(request.split(' ') as [string, string])))
    if (!isAnswered) missing[name] = [...sent]
  }
  expect(missing).toEqual({})
  expect(operations.size).toBeGreaterThan(0)
  vi.unstubAllGlobals()
})
