// @vitest-environment happy-dom
import { cleanup } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import { connect, showPage, user } from '@/workspace/testing'
import { useChromeExecutorStatus } from './use-chrome-executor-status'

afterEach(() => {
  cleanup()
  socketRegistry.reset()
})

// The page starts offline, since nothing is known until an event comes in.
test('the user’s Chrome is asked for on each connection, and online until the backend says otherwise', () => {
  const { value } = showPage(useChromeExecutorStatus)
  const { sent } = connect()
  expect(sent).toContainEqual({ type: 'chrome_executor_status' })
  const online = (fields: object) => {
    user('chrome_executor_status', fields)
    return value().online
  }
  expect([value().online, online({ online: true })]).toEqual([false, true])
  // The event names another company, so it must not take this workspace's status away.
  expect(online({ online: false, company_id: 'another' })).toBe(true)
  // An error outweighs the online flag: the hook then stores null, which reads as offline.
  expect(online({ online: true, error: 'No answer' })).toBe(false)
})
