/** Who belongs to a channel or a thread, and the choice of others before it is saved. */
import { useState } from 'react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { threadsApi } from '@/core/endpoints/threads'
import { topicsApi } from '@/core/endpoints/topics'
import { messageOf } from '@/core/message-of'
import { outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useSharedChoice } from '@/core/use-shared-edit'

/**
 * The one shape that both kinds of conversation are brought to. The lists are readonly, so they
 * are copied before they go to an endpoint.
 */
interface Members {
  userIds: readonly string[]
  groupIds: readonly string[]
}

/** Some services save without a word: then what was sent is what they have. */
const isList = (answer: unknown): boolean => Array.isArray(answer)

/**
 * The hook picks its row by `kind` and needs no other branch. The keys also make up the type of
 * `kind`, so a new row widens what callers may pass.
 */
const membersApi = {
  topic: {
    read: async (id: string) => topicMembers(await topicsApi.listMembers(id)),
    save: async (id: string, { userIds, groupIds }: Members) => {
      // Both lists go out, even when empty, because the request replaces the membership instead of
      // changing it.
      const answer = await topicsApi.updateMembers(id, { users: [...userIds], groups: [...groupIds] })
      return isList(answer) ? topicMembers(answer) : { userIds, groupIds }
    },
    failure: 'Failed to update channel participants',
  },
  thread: {
    read: async (id: string) => threadMembers(await threadsApi.listPrimaryMembers(id)),
    // A thread has no groups here: chosen `groupIds` are not sent, and the result says that there
    // are none.
    save: async (id: string, { userIds }: Members) => {
      const answer = await threadsApi.updatePrimaryMembers(id, [...userIds])
      return isList(answer) ? threadMembers(answer) : { userIds, groupIds: [] }
    },
    failure: 'Failed to update primary members',
  },
}

/**
 * Splits one mixed list by type and keeps its order: a user me and a group g become userIds ['me']
 * and groupIds ['g']. Entries of another type are left out.
 */
function topicMembers(entries: Awaited<ReturnType<typeof topicsApi.listMembers>>): Members {
  const idsOf = (type: 'user' | 'group') =>
    entries.filter(({ subject_type }) => subject_type === type).map(({ subject_id }) => subject_id)
  return { userIds: idsOf('user'), groupIds: idsOf('group') }
}

const threadMembers = (entries: readonly { user_id: string }[]): Members => ({
  userIds: entries.map(({ user_id }) => user_id),
  groupIds: [],
})

interface MembersOptions {
  kind: keyof typeof membersApi
  conversationId: string
  onError: (error: string) => void
}

export function useConversationMembers({ kind, conversationId, onError }: MembersOptions) {
  const query = useWorkspaceQuery({
    queryKey: (company) => queryKeys.discuss.members(company, kind, conversationId),
    queryFn: () => membersApi[kind].read(conversationId),
    retry: false,
  })
  const { data, queryKey, refetch } = query
  const users = useSharedChoice(data?.userIds)
  const groups = useSharedChoice(data?.groupIds)
  const [isOpen, setIsOpen] = useState(false)
  const [isSaving, setIsSaving] = useState(false)

  // Drops both unsaved choices, so that the next opening starts from the stored members.
  const close = () => {
    users.reset()
    groups.reset()
    setIsOpen(false)
  }
  return {
    query,
    areKnown: data !== undefined,
    userIds: users.chosen,
    groupIds: groups.chosen,
    isOpen,
    isSaving,
    // The new reading is not waited for: the choice opens with the members known so far and is
    // laid over the newer list when that comes.
    open: (added?: readonly string[]) => {
      void refetch()
      users.reset(added)
      groups.reset()
      setIsOpen(true)
    },
    // During a save the choice has to stay as it is, since a failure leaves it open for another
    // try.
    cancel: () => {
      if (!isSaving) close()
    },
    toggleUser: users.toggle,
    toggleGroup: groups.toggle,
    save: async () => {
      // Without a first reading there is nothing to build on, and a save that is already shown as
      // running is not repeated.
      if (isSaving || !data) return
      setIsSaving(true)
      try {
        // All of them are saved at once, and others may have changed some of them since they were read.
        const latest = await membersApi[kind].read(conversationId)
        // With ann read at first, ann and ben now, and cid toggled on, this gives ann, ben and
        // cid.
        const members = { userIds: users.onTopOf(latest.userIds), groupIds: groups.onTopOf(latest.groupIds) }
        const saved = await membersApi[kind].save(conversationId, members)
        // The cache gets the saved members before close() resets the choice. The other way round,
        // the old list would show until the next reading.
        queryClient.patch(queryKey, () => saved)
        void outdate(queryKey)
        close()
      } catch (error) {
        // close() has not run by now, so the choice stays open with everything that was picked.
        onError(messageOf(error, membersApi[kind].failure))
      } finally {
        setIsSaving(false)
      }
    },
  }
}

export type ConversationMembers = ReturnType<typeof useConversationMembers>
