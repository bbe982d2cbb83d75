import { cn } from '@/ui/cn'
import { gitChangeBadgeClass, gitChangeLabel, gitChangeLetter } from './git-changes'

/** What became of a file, as a letter. */
export const GitChangeBadge = ({ status }: { status?: string | undefined }) => (
  <span
    title={gitChangeLabel(status)}
    className={cn(
      'grid size-5 shrink-0 place-items-center rounded-md text-xs font-semibold',
      gitChangeBadgeClass(status),
    )}
  >
    {gitChangeLetter(status)}
  </span>
)
