/*
 * Words and draws a notice about people of mentioned groups who aren't in the topic or project.
 * The row builds a name lookup from the workspace's users and hands it to the text function for
 * each group, while the ids from all groups are merged into one list for the button that adds
 * them. Dismissing and adding are left to callbacks, and either control shows only if its callback
 * is given.
 */
import { Info, UserPlus } from 'lucide-react'
import type { OrgUser } from '@/core/records'
import { Button } from '@/ui/button'
import { findOrgUser, orgUserDisplayName } from '@/ui/members'
import type { GroupMentionNotice } from '../engine/message/chat-message'
import { summarizeNames } from './jam-record-card'

type MentionedGroup = GroupMentionNotice['groups'][number]
type NoticePlace = 'topic' | 'project'

/** `nameOf` knows the members of the workspace. */
export function groupMentionNoticeText(
  { groupName, missing }: MentionedGroup,
  place: NoticePlace,
  nameOf: (userId: string) => string | undefined,
): string {
  // `||` rather than `??`, because the lookup and the stored name may both be empty strings, which
  // have to fall through to the next choice.
  const names = missing.map(({ userId, name }) => nameOf(userId) || name || 'Someone')
  const verb = names.length === 1 ? "isn't" : "aren't"
  return `${summarizeNames(names).text} from @${groupName || 'group'} ${verb} in this ${place}, so they weren't notified.`
}

interface GroupMentionNoticeRowProps {
  notice: GroupMentionNotice
  place: NoticePlace
  orgUsers: readonly OrgUser[]
  onDismiss?: (() => void) | undefined
  onAddMembers?: ((userIds: string[]) => void) | undefined
}

/** Tells the author of a message which people of a mentioned group can't read it. */
export function GroupMentionNoticeRow({
  notice,
  place,
  orgUsers,
  onDismiss,
  onAddMembers,
}: GroupMentionNoticeRowProps) {
  const nameOf = (userId: string) => orgUserDisplayName(findOrgUser(orgUsers, userId), '')
  // Somebody missing from two mentioned groups is named in both sentences but handed to
  // `onAddMembers` once.
  const missing = [...new Set(notice.groups.flatMap((group) => group.missing.map(({ userId }) => userId)))]
  return (
    <div className="grid grid-cols-[2.25rem_minmax(0,1fr)] gap-x-3 px-6 py-2">
      <span className="grid size-9 place-items-center rounded-lg bg-muted text-muted-foreground">
        <Info />
      </span>
      <div className="flex flex-col items-start gap-1">
        <p className="text-xs text-muted-foreground">
          Only visible to you
          {onDismiss && (
            <>
              {' · '}
              <button type="button" onClick={onDismiss} className="text-primary hover:underline">
                Dismiss
              </button>
            </>
          )}
        </p>
        {notice.groups.map((group) => (
          <p key={group.groupId}>{groupMentionNoticeText(group, place, nameOf)}</p>
        ))}
        {onAddMembers && (
          <Button size="sm" icon={<UserPlus className="size-3.5" />} onClick={() => onAddMembers(missing)}>
            Add to {place}
          </Button>
        )}
      </div>
    </div>
  )
}
