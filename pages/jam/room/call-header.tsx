import { useParticipants } from '@livekit/components-react'
import { Users } from 'lucide-react'
import { cn } from '@/ui/cn'
import { JamJoinRequestQueue } from './join-request-queue'
import { isNonAgentParticipant } from './participants'
import { JamSpeakingBadge } from './speaking-badge'

interface JamCallHeaderProps {
  topicTitle: string
  /** How many take part as far as the service knows, until the media room tells. */
  participantCount: number
  /** The window has no title bar of its own, but the system's buttons in its corner. */
  macPopupChrome: boolean
  /** The call that the user has started, and so lets people into. */
  hostOf?: string | undefined
}

export function JamCallHeader({ topicTitle, participantCount, macPopupChrome, hostOf }: JamCallHeaderProps) {
  const count = useParticipants().filter(isNonAgentParticipant).length || participantCount
  return (
    <header
      className={cn(
        'flex h-11 shrink-0 items-center gap-3 border-b bg-surface-chrome px-4',
        macPopupChrome && 'pl-[5.375rem] [-webkit-app-region:drag]',
      )}
    >
      <h1 className="min-w-0 flex-1 truncate text-sm font-semibold">
        {topicTitle ? `Jam · ${topicTitle}` : 'Jam'}
      </h1>
      <div className="flex shrink-0 items-center gap-3 [-webkit-app-region:no-drag]">
        {hostOf && <JamJoinRequestQueue jamId={hostOf} />}
        <JamSpeakingBadge />
        <span
          title={`${count} in the call`}
          className="flex items-center gap-1.5 text-sm text-muted-foreground tabular-nums"
        >
          <Users />
          {count}
          <span className="sr-only"> in the call</span>
        </span>
      </div>
    </header>
  )
}
