/*
 * Lets the user ring more people into a running call. A button opens a dialog whose picker offers
 * the users of the organisation minus those who can't be invited, and a submitted choice goes to
 * the server as a list of user ids. The dialog closes only when the ring has succeeded; after a
 * failure it stays open with the message.
 */
import { UserPlus } from 'lucide-react'
import { useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { useOrgUsers } from '@/core/data/shared-lists'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { dmsApi } from '@/core/endpoints/dms'
import { jamsApi } from '@/core/endpoints/jams'
import { messageOf } from '@/core/message-of'
import { queryKeys } from '@/core/query/query-keys'
import { joinReads } from '@/core/query/read-state'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import type { Jam, OrgUser } from '@/core/records'
import { Dialog } from '@/ui/dialog'
import { findOrgUser } from '@/ui/members'
import { PeoplePicker } from '@/ui/people-picker'
import { ControlButton } from './control-button'

/** Whom a call can still be offered to, by where it takes place and who is in it. */
export interface InviteTarget {
  jamId: string
  anchorType: Jam['anchor_type']
  anchorId: string
  /**
   * Shrinks the list on offer: whoever is named here is left out of the picker.
   */
  participantIds: readonly string[]
}

export function JamInviteControl({ target }: { target: InviteTarget }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <ControlButton
        icon={<UserPlus />}
        label="Invite"
        tooltip="Invite people to this jam"
        onClick={() => setOpen(true)}
      />
      <Dialog
        open={isOpen}
        onOpenChange={setOpen}
        title="Invite to jam"
        description={
          target.anchorType === 'dm'
            ? 'Ring members of this conversation again.'
            : "People outside this topic can join the call but won't see the topic."
        }
        size="sm"
        flush
      >
        <JamInvitePeoplePicker target={target} onDone={() => setOpen(false)} />
      </Dialog>
    </>
  )
}

/**
 * Tests one id at a time against a list of just this user, so that `findOrgUser` alone decides
 * what counts as a match. An empty list of ids gives false.
 */
const isAmong = (user: OrgUser, ids: readonly string[]): boolean =>
  ids.some((id) => findOrgUser([user], id) !== undefined)

function JamInvitePeoplePicker({ target, onDone }: { target: InviteTarget; onDone: () => void }) {
  const { dbUser } = useAuth()
  const { users, ...query } = useOrgUsers()
  const isDm = target.anchorType === 'dm'
  // Only a direct conversation limits who may be invited to its members, so for a topic this query
  // stays off.
  const members = useWorkspaceQuery({
    queryKey: (companyId) => queryKeys.discuss.dm(companyId, target.anchorId),
    queryFn: () => dmsApi.get(target.anchorId),
    enabled: isDm,
  })
  const { mutate, isPending, error } = useCachedMutation({
    mutationFn: (people: readonly OrgUser[]) =>
      jamsApi.ring(
        target.jamId,
        people.map(({ id }) => id),
      ),
    onSuccess: onDone,
  })
  // In a conversation of A, B and C where A asks and B is in the call, only C is left. In a topic,
  // everyone but A and B would be. Until the members have loaded, the fallback to an empty list
  // offers nobody in a conversation, which is why their query is joined into the state that the
  // picker gets below.
  const mayCome = (user: OrgUser) =>
    user.id !== dbUser?.id &&
    !isAmong(user, target.participantIds) &&
    (!isDm || isAmong(user, members.data?.participant_user_ids ?? []))
  return (
    <PeoplePicker
      users={users.filter(mayCome)}
      query={isDm ? joinReads(query, members) : query}
      verb="Invite"
      nobodyLeft="Everyone is already in the jam"
      busy={isPending}
      error={error ? messageOf(error, "Couldn't send the invite. Try again.") : undefined}
      onSubmit={mutate}
    />
  )
}
