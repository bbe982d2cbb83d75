// @vitest-environment happy-dom
import { act, cleanup } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { queryClient } from '@/core/query/query-cache'
import { showPage } from '@/workspace/testing'
import { useFreshAccount } from './use-fresh-account'

afterEach(cleanup)

function Fresh() {
  useFreshAccount()
  return null
}

test('what the user may do is asked after missed changes, until the service has told it', async () => {
  const answers = [false, true]
  const refreshUserData = vi.fn(async () => answers.shift() ?? true)
  // The hook needs just refreshUserData from the account, hence the cast.
  const auth = { activeWorkspaceId: 'W', refreshUserData } as unknown as AuthContextValue
  const screen = (
    <AuthContext value={auth}>
      <Fresh />
    </AuthContext>
  )
  showPage(() => null, { screen })
  const asked: number[] = []
  // The initial data is fresh, so the first look asks nothing. Ageing it asks once and gets false,
  // which fails the query; the next look therefore asks again and gets true. The last finds fresh
  // data and leaves the count at 2.
  for (const look of [
    queryClient.refetchStale,
    queryClient.ageQueries,
    ...Array(2).fill(queryClient.refetchStale),
  ]) {
    await act(async () => look())
    asked.push(refreshUserData.mock.calls.length)
  }
  expect(asked).toEqual([0, 1, 2, 2])
})
