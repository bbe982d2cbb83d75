/** Whom somebody lets use what is theirs: connections, and the sign-ins of MCP servers. */
import type { ShareRecord } from '@/core/records'

import { Refusal, text } from '../http/call'
import { accountOf } from '../people/people'
import { newId } from '../world'
import type { World } from '../world'

/**
 * The type picks the test: a user share must name the person, any other must name a group that has
 * the person as a member. A group that no longer exists matches nobody.
 */
export const isSharedWith = (
  world: World,
  shares: ShareRecord[],
  userId: string,
  type: ShareRecord['subject_type'],
) =>
  shares.some(
    ({ subject_type, subject_id }) =>
      subject_type === type &&
      (type === 'user' ? subject_id === userId : world.groups.get(subject_id)?.user_ids.includes(userId)),
  )

/**
 * Adds to the given array in place. A second share for the same subject returns the first one, so
 * sharing twice leaves one entry. Any subject_type other than org_group is taken as a person.
 */
export function addShare(
  world: World,
  shares: ShareRecord[],
  subject_type: unknown,
  subject_id: unknown,
): ShareRecord {
  const id = text(subject_id)
  const group = subject_type === 'org_group' ? world.groups.get(id) : undefined
  if (subject_type === 'org_group' && !group) throw new Refusal(404, 'There is no such group.')
  const subject_name = group?.name ?? accountOf(world, id).name
  const known = shares.find((share) => share.subject_id === id)
  if (known) return known
  const share: ShareRecord = {
    id: newId(),
    subject_type: group ? 'org_group' : 'user',
    subject_id: id,
    subject_name,
  }
  shares.push(share)
  return share
}

/**
 * Cuts the share out of the given array itself, so the holder's record changes at once. An unknown
 * or undefined id is refused rather than ignored.
 */
export function removeShare(shares: ShareRecord[], id: string | undefined): void {
  const place = shares.findIndex((share) => share.id === id)
  if (place < 0) throw new Refusal(404, 'This is no longer shared.')
  shares.splice(place, 1)
}
