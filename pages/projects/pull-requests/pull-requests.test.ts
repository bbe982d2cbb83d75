/*
 * Checks which session states offer the button, with one commit ahead and nothing uncommitted, so
 * that the status alone decides.
 */
import { expect, it } from 'vitest'
import type { GitSessionState } from '@/core/records'
import { prButtonState } from './pull-requests'

it.each([
  ['active', true],
  ['discarded', false],
  ['archived', false],
  [null, false],
])('a session that is %j offers a pull request: %j', (status, isOffered) => {
  const button = prButtonState({ status: status as GitSessionState, dirtyCount: 0, aheadCount: 1 })
  expect(button.showPrimary).toBe(isOffered)
})
