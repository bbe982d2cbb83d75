/*
 * Looks up the names of users, topics, threads and projects by id in the workspace's shared lists.
 * The look-ups keep their identity until one of those lists changes, so they can serve as a
 * dependency of other hooks.
 */
import { useMemo } from 'react'
import { useOrgUsers, useProjects, useTopics } from '@/core/data/shared-lists'
import { findOrgUser, orgUserDisplayName } from '@/ui/members'
import { useProjectAgents } from '@/workspace/lists/project-threads'
import type { ThingNames } from './audit-events'

const find = <Item extends { id: string }>(list: readonly Item[], id: string): Item | undefined =>
  list.find((item) => item.id === id)

/** As far as the workspace's lists are loaded. */
export function useThingNames(): ThingNames {
  const { users } = useOrgUsers()
  const { projects } = useProjects()
  const { topics } = useTopics()
  const threads = useProjectAgents()
  return useMemo(
    () => ({
      user: (id) => orgUserDisplayName(findOrgUser(users, id), ''),
      topic: (id) => find(topics, id)?.title,
      // Threads come grouped, so the groups are joined first: { a: [t1], b: [t2] } is searched as
      // [t1, t2].
      thread: (id) => find(Object.values(threads).flat(), id)?.title,
      project: (id) => find(projects, id)?.name,
    }),
    [users, projects, topics, threads],
  )
}
