/** By which ways the user wants to be told of what, as the inbox service keeps it. */
import { LONGEST_SILENCE_MS } from '@host/notifications/inbox-link'
import type { Preference } from '@novu/js'
import { useEffect } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { deepEqual } from '@/core/deep-equal'
import { groupBy } from '@/core/group-by'
import { outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { type InboxClient, useInboxStore } from './inbox-store'
import { SETTING_GROUPS, settingOf } from './notification-kinds'

export const NOTIFICATION_CHANNELS = [
  { key: 'in_app', label: 'In-app notifications', description: 'Show notifications inside the app.' },
  { key: 'push', label: 'Push notifications', description: 'Receive notifications on your mobile device.' },
] as const

export type Channels = Preference['channels']

export interface NotificationPreference extends Pick<Preference, 'channels' | 'workflow'> {
  /** "global" or "template": of one kind of notification. */
  level: string
  update: (channels: Channels) => ReturnType<Preference['update']>
}

/** Asked before its session is open, a list that fails never answers. Its event does. */
async function ask(client: InboxClient): Promise<readonly Preference[]> {
  let end = () => {}
  const failure = new Promise<never>((_, reject) => {
    end = client.on('preferences.list.resolved', ({ error }) => {
      if (error) reject(error)
    })
    setTimeout(() => reject(new Error("Their service didn't answer.")), LONGEST_SILENCE_MS)
  })
  try {
    const { data, error } = await Promise.race([client.preferences.list(), failure])
    if (error) throw error
    return data ?? []
  } finally {
    end()
  }
}

async function listPreferences(): Promise<readonly NotificationPreference[]> {
  const { client } = useInboxStore.getState()
  const preferences = client ? await ask(client) : []
  return preferences.map((preference) => {
    const { level, channels, workflow } = preference
    // The service may name none.
    return {
      level,
      channels: channels ?? {},
      workflow,
      update: (next) => preference.update({ channels: next }),
    }
  })
}

export function useNotificationPreferences() {
  const client = useInboxStore((inbox) => inbox.client)
  const isOff = useInboxStore(({ status }) => status === 'off')
  const { data, error, isLoading, refetch } = useWorkspaceQuery({
    queryKey: queryKeys.notifications.preferences,
    queryFn: listPreferences,
    enabled: client !== null,
    staleTime: 0,
  })
  // A connection that had to begin anew may bring others.
  useEffect(() => {
    if (client) void refetch()
  }, [client, refetch])
  return {
    preferences: data,
    error,
    isLoading: isLoading || (client === null && !isOff),
    retry: () => void refetch(),
  }
}

/** Changes some channels of one preference, and leaves the others as another device may have set them. It goes on until the service's own word is back. */
export function useChannelsChange(preference: NotificationPreference | undefined) {
  const queryKey = queryKeys.notifications.preferences(useAuth().activeWorkspaceId)
  const isThis = ({ level, workflow }: NotificationPreference) =>
    level === preference?.level && workflow?.id === preference.workflow?.id
  return useCachedMutation({
    mutationFn: async (channels: Channels) => {
      if (!preference) throw new Error('There is nothing to change.')
      const { error } = await preference.update(channels)
      if (!error) return
      await outdate(queryKey)
      const all = queryClient.getQueryData<readonly NotificationPreference[]>(queryKey)
      const stored = all?.find(isThis)?.channels
      // Only the answer was lost where the service has it all the same.
      if (!deepEqual(stored, { ...stored, ...channels })) throw error
    },
    onSuccess: (_, channels) => {
      // It holds also where the list can't be read again.
      queryClient.patch<readonly NotificationPreference[]>(queryKey, (preferences) =>
        preferences.map((one) =>
          isThis(one) ? { ...one, channels: { ...one.channels, ...channels } } : one,
        ),
      )
      // The global channels hold for every kind of notification.
      return outdate(queryKey)
    },
  })
}

export function groupPreferences(preferences: readonly NotificationPreference[]) {
  const groups = groupBy(preferences, ({ workflow }) => settingOf(workflow?.identifier)?.group ?? 'Other')
  return SETTING_GROUPS.flatMap((title) => {
    const members = groups.get(title)
    return members ? [{ title, members }] : []
  })
}
