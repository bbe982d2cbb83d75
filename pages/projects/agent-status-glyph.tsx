/*
 * Draws an agent thread as a small coloured shape with a status dot in its corner. The thread's id
 * settles shape and hue through agentGlyph, while the activity flags go through
 * threadActivityBadge, whose answer selects the dot from MARKS and can also fade the shape.
 */
import type { AgentThread } from '@/core/records'
import { type ThreadActivityBadge, threadActivityBadge } from '@/core/threads'
import { cn } from '@/ui/cn'
import { DrawnImage } from '@/ui/drawn-image'
import { agentGlyph } from './agent-glyph'

/**
 * Keyed by every badge, so a badge added to the type does not compile until it has a mark here.
 * Without a title of its own, a mark shows its label as the title.
 */
const MARKS: Record<ThreadActivityBadge, { label: string; title?: string; className: string }> = {
  running: { label: 'Agent is running', className: 'bg-success motion-safe:animate-pulse' },
  pending: { label: 'Awaiting approval', className: 'bg-warning' },
  offline: {
    label: 'Local agent offline',
    title: 'Local agent offline — no desktop host online',
    className: 'border border-muted-foreground bg-background',
  },
}

interface AgentStatusGlyphProps {
  /** None for one that is still to be written. */
  thread?: Pick<AgentThread, 'id'>
  isRunning?: boolean
  isPendingApproval?: boolean
  /** The agent runs on a desktop, and none is online. */
  isOffline?: boolean
}

/** An agent thread's own shape, with what its agent is doing. */
export function AgentStatusGlyph({
  thread,
  isRunning = false,
  isPendingApproval = false,
  isOffline = false,
}: AgentStatusGlyphProps) {
  // Both agent fields derive from isOffline alone: true gives a local agent without a host, false
  // a cloud agent with one. A local agent whose host is online is therefore passed as 'cloud'.
  const badge = threadActivityBadge({
    isRunning,
    isPendingApproval,
    agentType: isOffline ? 'local' : 'cloud',
    localAgentHostOnline: !isOffline,
  })
  // Threads not yet written share the key 'draft' and so look alike.
  const { shape, hueClass } = agentGlyph(thread?.id ?? 'draft')
  // Fading follows the badge, not isOffline: if another badge is chosen for an offline agent, the
  // shape keeps its hue.
  const isFaint = !thread || badge === 'offline'
  const mark = badge && MARKS[badge]
  return (
    <span className="relative inline-flex size-4 shrink-0">
      <svg
        aria-hidden
        viewBox="0 0 32 32"
        fill="currentColor"
        stroke="currentColor"
        strokeWidth={3}
        strokeLinejoin="round"
        className={cn('size-full', isFaint ? 'text-muted-foreground opacity-50' : cn(hueClass, 'opacity-70'))}
      >
        <path d={shape} />
      </svg>
      {mark && (
        <DrawnImage
          label={mark.label}
          title={mark.title ?? mark.label}
          className={cn(
            'absolute -right-0.5 -bottom-0.5 size-1.5 rounded-full ring-2 ring-background',
            mark.className,
          )}
        />
      )}
    </span>
  )
}
