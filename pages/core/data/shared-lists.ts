import { authState } from '../accounts/auth-state'
import { userKeyOf } from '../accounts/user-key'
import { dmsApi } from '../endpoints/dms'
import { projectsApi } from '../endpoints/projects'
import { schedulesApi } from '../endpoints/schedules'
import { topicsApi } from '../endpoints/topics'
import { usersApi } from '../endpoints/users'
import { addEntry } from '../query/list-changes'
import { outdate } from '../query/other-windows'
import { queryClient } from '../query/query-cache'
import type { KeyOf } from '../query/query-engine'
import { queryKeys } from '../query/query-keys'
import { useCachedMutation } from '../query/use-cached-mutation'
import { joinReads } from '../query/read-state'
import type { DmConversation } from '../records'
import type { QueryOptions } from '../query/use-cached-query'
import { useWorkspaceQuery } from './workspace-query'

const SECOND = 1000
const MINUTE = 60 * SECOND

type KeyOfList<Item> = (companyId: string) => KeyOf<Item[]>

interface ListOptions {
  enabled?: boolean
}

/** One object for every list without data, so that screens which compare lists aren't redrawn. */
const EMPTY: never[] = []

/** A list of the active workspace, under `name` beside the state of its query. */
export function useWorkspaceList<Name extends string, Item>(
  name: Name,
  queryKey: KeyOfList<Item>,
  queryFn: () => Promise<Item[]>,
  options: Pick<QueryOptions, 'enabled' | 'staleTime' | 'refetchInterval'> = {},
) {
  const query = useWorkspaceQuery({ ...options, queryKey, queryFn })
  return { ...query, [name]: query.data ?? EMPTY } as typeof query & Record<Name, Item[]>
}

const { discuss, org, projects, schedules } = queryKeys

export const useDMs = ({ enabled, poll = true }: ListOptions & { poll?: boolean } = {}) =>
  useWorkspaceList('dms', discuss.dms, dmsApi.list, {
    enabled,
    staleTime: 30 * SECOND,
    refetchInterval: poll ? 2 * MINUTE : 0,
  })

export const useTopics = ({ enabled }: ListOptions = {}) =>
  useWorkspaceList('topics', discuss.topics, topicsApi.list, { enabled, staleTime: MINUTE })

export const useProjects = ({ enabled }: ListOptions = {}) =>
  useWorkspaceList('projects', projects.all, projectsApi.list, { enabled, staleTime: MINUTE })

export const useSchedules = ({ enabled }: ListOptions = {}) =>
  useWorkspaceList('schedules', schedules.all, schedulesApi.list, { enabled, staleTime: MINUTE })

export const useOrgUsers = ({ enabled }: ListOptions = {}) =>
  useWorkspaceList('users', org.users, usersApi.list, { enabled, staleTime: 5 * MINUTE })

const useOrgGroups = () =>
  useWorkspaceList('groups', org.groups, usersApi.listGroups, { staleTime: 5 * MINUTE })

/** A flow was changed: the service keeps its schedule by its trigger. Resolves when this window knows of it. */
export const outdateFlow = (flowId: string): Promise<void> => {
  const { activeWorkspaceId: workspace } = authState.getState()
  const { all, detail, name, opened, webhook } = queryKeys.flows
  return outdate(
    all(workspace),
    detail(workspace, flowId),
    name(workspace, flowId),
    opened(flowId),
    webhook(flowId),
    schedules.all(workspace),
  )
}

/** The members and the groups of the workspace, and how far both are read. The options concern the members. */
export function useOrgDirectory(options: ListOptions = {}) {
  const usersQuery = useOrgUsers(options)
  const groupsQuery = useOrgGroups()
  return {
    ...joinReads(usersQuery, groupsQuery),
    users: usersQuery.users,
    groups: groupsQuery.groups,
    isLoading: usersQuery.isLoading || groupsQuery.isLoading,
    isError: usersQuery.isError || groupsQuery.isError,
    companyId: usersQuery.companyId,
    usersQuery,
    groupsQuery,
  }
}

/** Creates the conversation with these users, or opens the one that exists. The service may not find it at once. */
export async function openDm(userIds: string[]): Promise<DmConversation> {
  const { activeWorkspaceId, dbUser } = authState.getState()
  const dm = await dmsApi.createOrOpen(userIds)
  // It may also answer with the id alone.
  const { participant_user_ids: told } = dm
  const participant_user_ids = told.length > 0 ? told : [userKeyOf(dbUser) ?? '', ...userIds]
  queryClient.patch(discuss.dms(activeWorkspaceId), addEntry({ ...dm, participant_user_ids }))
  return dm
}

export const useCreateDM = () => useCachedMutation({ mutationFn: openDm })
