// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { presentPlace } from '../api/request-place'
import { authState } from './auth-state'
import { endBegunSignIn, noteBegunSignIn } from './begun-sign-ins'

test('a sign-in ends in the workspace in which it was begun, once', async () => {
  authState.setState({ activeWorkspaceId: 'W' })
  noteBegunSignIn('https://service.example/authorize?state=S')
  // An address without a state is not noted, as nothing could tell its return from another's.
  noteBegunSignIn('https://service.example/without-state')
  authState.setState({ activeWorkspaceId: 'W2' })
  const end = (state: string) => endBegunSignIn(state, async () => presentPlace()?.companyId)
  expect(await end('other')).toEqual({ answer: 'W2', companyId: 'W2' })
  expect(await end('S')).toEqual({ answer: 'W', companyId: 'W' })
  // The first return with S took its entry out of the storage, so a second one falls back to the
  // page's present workspace, W2.
  expect(await end('S')).toEqual({ answer: 'W2', companyId: 'W2' })
})
