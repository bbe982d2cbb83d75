/** The small pieces of which the details of notifications are made. */
import type { ReactNode } from 'react'
import { artifactBlocksToText } from '@/core/markup/artifact-blocks'
import { cutPartialMention } from '@/core/markup/mentions'
import { renderMentionTokens } from '@/chat/cards/ask-mentions'
import { useMentionDisplayLookups } from '@/chat/mentions/mention-lookups'
import { MemberAvatar, UserAvatar } from '@/ui/avatar'
import { cn } from '@/ui/cn'
import { findOrgUser, orgUserDisplayName, orgUserImageUrl } from '@/ui/members'
import { Skeleton } from '@/ui/skeleton'
import { previewText } from '@/ui/preview-text'
import { FailureLine } from '@/ui/states'

type Text = string | null | undefined

export const idBeginning = (id: string): string => id.slice(0, 8)

/** A person of the workspace; somebody who isn't in it any more by the beginning of their id. */
export function UserChip({ userId }: { userId: string }) {
  const user = findOrgUser(useMentionDisplayLookups().users, userId)
  const name = orgUserDisplayName(user, idBeginning(userId))
  return (
    <span title={userId} className="inline-flex max-w-full items-center gap-1.5 align-middle">
      <MemberAvatar size="2xs" label={name} userId={userId} member={user} />
      <span className={cn('truncate', !user && 'font-mono text-xs text-muted-foreground')}>{name}</span>
    </span>
  )
}

/** Who did it, under the first name that is known of them; `otherwise` stands for one that the workspace doesn't have. */
export function usePerson(userId: Text, otherwise: Text, ...names: Text[]) {
  const user = findOrgUser(useMentionDisplayLookups().users, userId)
  const known = [...names, orgUserDisplayName(user, ''), otherwise].find(Boolean)
  const name = known || (userId ? idBeginning(userId) : 'Someone')
  return { name, userId: user?.id ?? userId, imageUrl: orgUserImageUrl(user) }
}

export const PersonLine = ({
  person,
  children,
}: {
  person: ReturnType<typeof usePerson>
  children?: ReactNode
}) => (
  <div className="flex items-center gap-2.5">
    <UserAvatar size="sm" label={person.name} userId={person.userId} imageUrl={person.imageUrl} />
    <div className="min-w-0">
      <p className="truncate font-medium">{person.name}</p>
      {children && <p className="truncate text-sm text-muted-foreground">{children}</p>}
    </div>
  </div>
)

/** What somebody wrote, with its mentions as chips; it may have been cut off anywhere. */
export function PreviewText({ text, className }: { text: string; className?: string }) {
  const { users } = useMentionDisplayLookups()
  return (
    <div className={cn('leading-relaxed wrap-anywhere whitespace-pre-wrap', className)}>
      {renderMentionTokens(previewText(artifactBlocksToText(cutPartialMention(text))), users)}
    </div>
  )
}

interface PanelProps {
  title: string
  description?: string
  /** Why the last attempt to act failed. */
  error?: Text
  children?: ReactNode
}

export const Panel = ({ title, description, error, children }: PanelProps) => (
  <section aria-label={title} className="flex flex-col gap-3">
    <div>
      <h3 className="text-sm font-semibold">{title}</h3>
      {description && <p className="text-sm text-muted-foreground">{description}</p>}
    </div>
    {children}
    <FailureLine>{error}</FailureLine>
  </section>
)

export const boxClass = 'rounded-lg border bg-surface-raised p-3'
export const scrollingBoxClass = `${boxClass} max-h-60 overflow-y-auto`

export const LoadingBars = () => (
  <div aria-busy className="flex flex-col gap-3">
    <Skeleton className="h-4 w-2/5" />
    <Skeleton className="h-16" />
  </div>
)
