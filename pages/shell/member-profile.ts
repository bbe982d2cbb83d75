/** What the profile of a member says. */
import type { DmConversation, OrgUser } from '@/core/records'
import { formatTime } from '@/core/time-text'
import { isTimeZone } from '@/core/time-zone'

/** Empty for a zone that is missing or that this machine doesn't know. */
export const formatLocalTime = (timeZone: string | null | undefined, time: Date | number): string =>
  timeZone && isTimeZone(timeZone) ? formatTime(time, timeZone) : ''

const roleLabel = (role: string | null | undefined): string =>
  role
    ?.trim()
    .replaceAll(/[_-]+/g, ' ')
    .replaceAll(/(?<!\S)\S/g, (letter) => letter.toUpperCase()) || 'Member'

/** The role, and the first two groups. */
export function memberSummary({ role, groups }: Pick<OrgUser, 'role' | 'groups'>): string {
  const names = (groups ?? []).map(({ name }) => name?.trim()).filter(Boolean)
  return [roleLabel(role), names.slice(0, 2).join(', ')].filter(Boolean).join(' · ')
}

const lastActivity = ({ last_message_at, updated_at, created_at }: DmConversation): string =>
  last_message_at ?? updated_at ?? created_at ?? ''

const MOST_RECENT_DMS = 5

export const recentDmsWith = (userId: string, dms: readonly DmConversation[]): DmConversation[] =>
  dms
    .filter(({ participant_user_ids }) => participant_user_ids.includes(userId))
    .sort((a, b) => (lastActivity(a) < lastActivity(b) ? 1 : -1))
    .slice(0, MOST_RECENT_DMS)
