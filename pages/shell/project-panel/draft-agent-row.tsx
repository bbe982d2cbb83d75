import { projectThreadPath } from '@/core/paths'
import { DEFAULT_THREAD_TITLE, NEW_THREAD_ID } from '@/core/threads'
import { AgentStatusGlyph } from '@/projects/agent-status-glyph'
import { type SessionReuse, sessionReuseThreadPath } from '@/projects/new-thread'
import { ListRow } from '@/ui/list-row'
import { useShell } from '../actions/use-shell-actions'

interface DraftAgentRowProps {
  projectId: string
  /** The worktree in which it is to work, if it is one that stands. */
  reuse: SessionReuse | null
}

/** The agent whose first message is being written. It has no thread yet. */
export function DraftAgentRow({ projectId, reuse }: DraftAgentRowProps) {
  const { openPath } = useShell()
  return (
    <ListRow
      roomy
      selected
      title={DEFAULT_THREAD_TITLE}
      icon={
        <span className="flex w-5 shrink-0 justify-center">
          <AgentStatusGlyph />
        </span>
      }
      onClick={() =>
        openPath(
          reuse ? sessionReuseThreadPath(projectId, reuse) : projectThreadPath(projectId, NEW_THREAD_ID),
        )
      }
    >
      <span className="text-muted-foreground italic">{DEFAULT_THREAD_TITLE}</span>
    </ListRow>
  )
}
