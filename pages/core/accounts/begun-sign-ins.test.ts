// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { authState } from './auth-state'
import { noteBegunSignIn, takeBegunSignIn } from './begun-sign-ins'

test('a sign-in ends in the workspace in which it was begun, once', async () => {
  authState.setState({ activeWorkspaceId: 'W' })
  noteBegunSignIn('https://service.example/authorize?state=S')
  noteBegunSignIn('https://service.example/without-state')
  authState.setState({ activeWorkspaceId: 'W2' })
  expect(takeBegunSignIn('other')).toBeUndefined()
  expect(takeBegunSignIn('S')?.companyId).toBe('W')
  expect(takeBegunSignIn('S')).toBeUndefined()
})
