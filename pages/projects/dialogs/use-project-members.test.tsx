// @vitest-environment happy-dom
import { act, waitFor } from '@testing-library/react'
import { expect, it } from 'vitest'
import { playBackend, showPage } from '@/workspace/testing'
import { useProjectMembers } from './use-project-members'

it('leaves the members of a project their roles, and those whom others have added, when somebody is added', async () => {
  const known = {
    users: [{ user_id: 'ann', role_id: 'editor' }, { user_id: 'ben' }],
    groups: [{ group_id: 'design', role_id: 'viewer' }],
  }
  const { written } = playBackend({ 'GET /projects/P/members': () => known })
  const members = showPage(() => useProjectMembers('P'))
  await waitFor(() => expect(members.value().userIds).toEqual(['ann', 'ben']))
  // Somebody else adds dan after the hook has rendered its ids. The choice below doesn't name him,
  // and that must not count as removing him.
  known.users.push({ user_id: 'dan' })
  act(() => members.value().setMembers(['ann', 'ben', 'cid'], ['design']))
  // The latest members come first in their own order and the new choice follows, so dan stands
  // before cid. Ann's role is kept, and those without one are sent without the field.
  const users = [
    { user_id: 'ann', role_id: 'editor' },
    { user_id: 'ben' },
    { user_id: 'dan' },
    { user_id: 'cid' },
  ]
  const groups = [{ group_id: 'design', role_id: 'viewer' }]
  await waitFor(() =>
    expect(written()).toEqual([`PUT /projects/P/members ${JSON.stringify({ users, groups })}`]),
  )
})
