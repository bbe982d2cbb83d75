/*
 * Shows a git change as a coloured square with a letter; letter, colour and default tooltip are
 * looked up from the same status word.
 */
import { cn } from '@/ui/cn'
import { gitChangeBadgeClass, gitChangeLabel, gitChangeLetter } from './git-changes'

interface GitChangeBadgeProps {
  status?: string | undefined
  title?: string
}

/** What became of a file, as a letter. */
export const GitChangeBadge = ({ status, title = gitChangeLabel(status) }: GitChangeBadgeProps) => (
  <span
    title={title}
    className={cn(
      'grid size-5 shrink-0 place-items-center rounded-md text-xs font-semibold',
      gitChangeBadgeClass(status),
    )}
  >
    {gitChangeLetter(status)}
  </span>
)
