/*
 * Shortens a message to one truncated line, with names in place of its mentions. The raw content
 * has its PII placeholders filled in first, then `excerptLine` cuts it down to a list of text and
 * mention segments. Text is rendered as it is, and a mention goes through `Mention`, which picks a
 * label by the token's type.
 */
import { Route } from 'lucide-react'
import { useMemo } from 'react'
import { CanvasIcon } from '@/ui/canvas-icon'
import { useCanvas } from '@/core/data/canvases'
import { useFlowName } from '@/chat/place/flow-names'
import { usePiiReveal } from '@/chat/mentions/use-pii-reveal'
import { mentionLabel } from '@/core/markup/mention-labels'
import { artifactBlocksToText } from '@/core/markup/artifact-blocks'
import { type MentionSegment, type MentionToken, tokenizeMentions } from '@/core/markup/mentions'
import { revealPiiPlaceholders } from '@/core/markup/pii'
import type { OrgUser } from '@/core/records'
import { listOrgGroups } from '@/ui/members'

/**
 * A heading or list mark counts only with whitespace after it, so "- one" loses its dash while "-5
 * degrees" keeps its minus.
 */
const LEADING_MARK = /^(?:#+\s+|>\s*|[-*]\s+)/

/** The first line that says something, without its markdown. */
export function excerptLine(content: string): MentionSegment[] {
  const line = artifactBlocksToText(content)
    .split('\n')
    .find((line) => line.trim() !== '')
  const text = line?.trim().replace(LEADING_MARK, '').trim() ?? ''
  // Asterisks and backticks are removed after tokenizing and from text alone, so a mention's token
  // stays unaltered.
  return tokenizeMentions(text).map((segment) =>
    segment.kind === 'text' ? { ...segment, text: segment.text.replaceAll(/[*`]/g, '') } : segment,
  )
}

interface DiscussionExcerptProps {
  content: string
  users: readonly OrgUser[]
}

export function DiscussionExcerpt({ content, users }: DiscussionExcerptProps) {
  // The memo hands the hook the same array until the content changes.
  const values = usePiiReveal(useMemo(() => [content], [content]))
  const segments = excerptLine(revealPiiPlaceholders(content, values))
  return (
    <p className="truncate text-xs text-muted-foreground">
      {segments.map((segment, place) =>
        segment.kind === 'text' ? (
          segment.text
        ) : (
          <Mention key={`${place} ${segment.token.raw}`} token={segment.token} users={users} />
        ),
      )}
    </p>
  )
}

/**
 * Canvas and flow names come from hooks, which may not be called behind these conditions, so each
 * has a component of its own.
 */
function Mention({ token, users }: { token: MentionToken; users: readonly OrgUser[] }) {
  if (token.type === 'canvas') return <CanvasMentionLabel canvasId={token.id} />
  if (token.type === 'flow') return <FlowMentionLabel flowId={token.id} />
  if (token.type === 'schedule') return 'schedule'
  return mentionLabel(token, { users, groups: listOrgGroups(users) })
}

const iconClass = 'mr-1 inline-grid size-3 align-[-0.125em]'

function CanvasMentionLabel({ canvasId }: { canvasId: string }) {
  const canvas = useCanvas(canvasId).data?.artifact
  return (
    <>
      <CanvasIcon icon={canvas?.metadata?.icon} className={iconClass} />
      {canvas?.name ?? 'canvas'}
    </>
  )
}

const FlowMentionLabel = ({ flowId }: { flowId: string }) => (
  <>
    <Route className={iconClass} />
    {useFlowName(flowId) ?? 'flow'}
  </>
)
