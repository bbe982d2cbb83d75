/** Where a message can be forwarded to: one channel, or people and conversations that become one conversation. */
import { mentionLabel } from '@/core/markup/mention-labels'
import { type MentionToken, tokenizeMentions } from '@/core/markup/mentions'
import type { DmConversation, OrgUser, Topic } from '@/core/records'
import { findOrgUser, listOrgGroups } from '@/ui/members'

interface TargetLook {
  /**
   * Prefixed by kind, so a channel and a person with the same id stay distinct. Choosing compares
   * nothing else.
   */
  key: string
  label: string
  sublabel: string
  avatarUser?: OrgUser | undefined
  secondUser?: OrgUser | undefined
  /**
   * For a conversation this leaves out the current user; for a channel it is the record's own
   * number.
   */
  memberCount?: number
}

/**
 * The kind decides which address exists: a channel has a thread already, while the others carry
 * user ids from which a conversation is opened.
 */
export type ForwardTarget = TargetLook &
  (
    | { kind: 'channel'; threadId: string }
    | { kind: 'dm'; userIds: readonly string[] }
    | { kind: 'person'; userIds: readonly [string]; user: OrgUser }
  )

const channelTarget = (channel: Topic, users: readonly OrgUser[]): ForwardTarget => ({
  kind: 'channel',
  key: `topic:${channel.id}`,
  label: channel.title,
  sublabel: 'Channel',
  threadId: channel.id,
  avatarUser: findOrgUser(users, channel.created_by),
  memberCount: channel.member_count,
})

function dmTarget(
  dm: DmConversation,
  users: readonly OrgUser[],
  currentUserId: string | undefined,
): ForwardTarget {
  // Without a current user id nobody is filtered out, and the user's own entry counts among the
  // others.
  const others = dm.participant_user_ids.filter((id) => id !== currentUserId)
  // Ids without a known user drop out, so the first face is the first participant found, not
  // necessarily the first one listed.
  const [avatarUser, secondUser] = others.flatMap((id) => findOrgUser(users, id) ?? [])
  // The second face is given for exactly two others: with three, the row shows one face and "+2".
  // The count is at least 1, even where the user is the sole participant.
  return {
    kind: 'dm',
    key: `dm:${dm.id}`,
    label: dm.display_name,
    sublabel: 'Direct message',
    userIds: dm.participant_user_ids,
    avatarUser,
    secondUser: others.length === 2 ? secondUser : undefined,
    memberCount: Math.max(1, others.length),
  }
}

/**
 * A missing or blank name gives way to the email. Label and sublabel are then equal, which the row
 * uses to avoid showing the address twice.
 */
const personTarget = (user: OrgUser): ForwardTarget => ({
  kind: 'person',
  key: `member:${user.id}`,
  label: user.name?.trim() || user.email,
  sublabel: user.email,
  userIds: [user.id],
  user,
})

interface ForwardPlaces {
  channels: readonly Topic[]
  dms: readonly DmConversation[]
  users: readonly OrgUser[]
  currentUserId: string | undefined
}

interface ForwardGroup {
  title: 'Channels' | 'Direct messages' | 'People'
  targets: readonly ForwardTarget[]
  /** Why none of them can be chosen now. */
  obstacle: string | null
}

/** What the search finds, as the list shows it. */
export function forwardGroups(
  { channels, dms, users, currentUserId }: ForwardPlaces,
  search: string,
  chosen: readonly ForwardTarget[],
): ForwardGroup[] {
  // An empty search becomes an empty string, which every label includes, so nothing is filtered
  // out.
  const wanted = search.trim().toLowerCase()
  // The sublabel is searched for people alone, where it is an email. For the other kinds it is a
  // fixed word, and "direct" would find every conversation.
  const matches = (target: ForwardTarget) =>
    target.label.toLowerCase().includes(wanted) ||
    (target.kind === 'person' && target.sublabel.toLowerCase().includes(wanted))
  // At most one of the two obstacles is set. A chosen channel blocks people and conversations but
  // not other channels, because choosing another channel replaces it.
  const hasChannel = chosen.some(({ kind }) => kind === 'channel')
  const forPeople = hasChannel ? 'Remove the channel to choose people instead' : null
  const forChannels =
    chosen.length > 0 && !hasChannel ? 'Remove the people you picked to choose a channel instead' : null
  const groups: ForwardGroup[] = [
    {
      title: 'Channels',
      targets: channels.map((channel) => channelTarget(channel, users)),
      obstacle: forChannels,
    },
    {
      title: 'Direct messages',
      targets: dms.map((dm) => dmTarget(dm, users, currentUserId)),
      obstacle: forPeople,
    },
    { title: 'People', targets: users.map(personTarget), obstacle: forPeople },
  ]
  // Filtering comes before the emptiness check, so a group whose targets all fail the search loses
  // its heading too.
  return groups
    .map((group) => ({ ...group, targets: group.targets.filter(matches) }))
    .filter(({ targets }) => targets.length > 0)
}

/** A channel stands alone; people and conversations add up. What was chosen before is taken out. */
export function chooseTarget(
  chosen: readonly ForwardTarget[],
  target: ForwardTarget,
): readonly ForwardTarget[] {
  const others = chosen.filter(({ key }) => key !== target.key)
  // A shorter list means the target was already chosen, so this call only removes it. Otherwise a
  // channel discards the rest. People are added without such a check here, which is why the list
  // blocks them while a channel is chosen.
  if (others.length < chosen.length) return others
  return target.kind === 'channel' ? [target] : [...others, target]
}

/** What other places name is left out here, where nothing leads to it. */
const NAMELESS: readonly MentionToken['type'][] = ['broadcast', 'canvas', 'channel', 'flow', 'page', 'thread']

const mentionText = (token: MentionToken, users: readonly OrgUser[]): string => {
  // Has to come before the switch, whose default would otherwise give these types a label.
  if (NAMELESS.includes(token.type)) return ''
  switch (token.type) {
    case 'file':
      return `@${token.path.replace(/^\/+/, '')}`
    case 'schedule':
      return '@schedule'
    case 'connection':
      return `@${token.id}`
    case 'browser_tab':
      return 'Browser tab'
    case 'user':
      return findOrgUser(users, token.id) ? mentionLabel(token, { users }) : `@${token.id}`
    default:
      return mentionLabel(token, { groups: listOrgGroups(users) })
  }
}

export const forwardPreviewText = (text: string, users: readonly OrgUser[]): string =>
  tokenizeMentions(text)
    .map((segment) => (segment.kind === 'text' ? segment.text : mentionText(segment.token, users)))
    .join('')
