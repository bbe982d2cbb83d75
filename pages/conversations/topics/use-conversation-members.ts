/** Who belongs to a channel or a thread, and the choice of others before it is saved. */
import { useState } from 'react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { threadsApi } from '@/core/endpoints/threads'
import { topicsApi } from '@/core/endpoints/topics'
import { messageOf } from '@/core/message-of'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'

export interface Members {
  userIds: readonly string[]
  groupIds: readonly string[]
}

/** Some services save without a word: then what was sent is what they have. */
const isList = (answer: unknown): boolean => Array.isArray(answer)

const membersApi = {
  topic: {
    read: async (id: string) => topicMembers(await topicsApi.listMembers(id)),
    save: async (id: string, { userIds, groupIds }: Members) => {
      const answer = await topicsApi.updateMembers(id, { users: [...userIds], groups: [...groupIds] })
      return isList(answer) ? topicMembers(answer) : { userIds, groupIds }
    },
    failure: 'Failed to update channel participants',
  },
  thread: {
    read: async (id: string) => threadMembers(await threadsApi.listPrimaryMembers(id)),
    save: async (id: string, { userIds }: Members) => {
      const answer = await threadsApi.updatePrimaryMembers(id, [...userIds])
      return isList(answer) ? threadMembers(answer) : { userIds, groupIds: [] }
    },
    failure: 'Failed to update primary members',
  },
}

function topicMembers(entries: Awaited<ReturnType<typeof topicsApi.listMembers>>): Members {
  const idsOf = (type: 'user' | 'group') =>
    entries.filter(({ subject_type }) => subject_type === type).map(({ subject_id }) => subject_id)
  return { userIds: idsOf('user'), groupIds: idsOf('group') }
}

const threadMembers = (entries: readonly { user_id: string }[]): Members => ({
  userIds: entries.map(({ user_id }) => user_id),
  groupIds: [],
})

/** By id: who is to be added, and who to be removed. They hold also for members who are still being loaded. */
type Wishes = Readonly<Record<string, boolean>>

const withWishes = (ids: readonly string[], wishes: Wishes): string[] => [
  ...ids.filter((id) => wishes[id] !== false),
  ...Object.keys(wishes).filter((id) => wishes[id] && !ids.includes(id)),
]

interface Choice {
  users: Wishes
  groups: Wishes
}

const NO_WISHES: Wishes = {}

const NOT_LOADED = "Couldn't load current members yet. Close and reopen to retry."

interface MembersOptions {
  kind: keyof typeof membersApi
  conversationId: string
  onError: (error: string) => void
}

export function useConversationMembers({ kind, conversationId, onError }: MembersOptions) {
  const { data, queryKey, refetch } = useWorkspaceQuery({
    queryKey: (company) => queryKeys.discuss.members(company, kind, conversationId),
    queryFn: () => membersApi[kind].read(conversationId),
    retry: false,
  })
  /** What was changed in the open dialog; none while it is closed. */
  const [wishes, setWishes] = useState<Choice | null>(null)
  const [search, setSearch] = useState('')
  const [isSaving, setIsSaving] = useState(false)
  const members = {
    userIds: withWishes(data?.userIds ?? [], wishes?.users ?? NO_WISHES),
    groupIds: withWishes(data?.groupIds ?? [], wishes?.groups ?? NO_WISHES),
  }

  const open = (added: readonly string[] = []) => {
    // All of them are saved at once: whoever has joined meanwhile must be among them.
    void refetch()
    setSearch('')
    setWishes({ users: Object.fromEntries(added.map((id) => [id, true])), groups: NO_WISHES })
  }
  const toggle = (kind: keyof Choice, selected: readonly string[]) => (id: string) =>
    setWishes((wishes) => wishes && { ...wishes, [kind]: { ...wishes[kind], [id]: !selected.includes(id) } })
  return {
    ...members,
    isOpen: wishes !== null,
    isSaving,
    search,
    setSearch,
    open,
    cancel: () => {
      if (!isSaving) setWishes(null)
    },
    toggleUser: toggle('users', members.userIds),
    toggleGroup: toggle('groups', members.groupIds),
    save: async () => {
      if (isSaving) return
      if (!data) {
        onError(NOT_LOADED)
        return
      }
      setIsSaving(true)
      try {
        const saved = await membersApi[kind].save(conversationId, members)
        queryClient.patch(queryKey, () => saved)
        setWishes(null)
      } catch (error) {
        onError(messageOf(error, membersApi[kind].failure))
      } finally {
        setIsSaving(false)
      }
    },
  }
}

export type ConversationMembers = ReturnType<typeof useConversationMembers>
