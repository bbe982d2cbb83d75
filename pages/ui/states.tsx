import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from './button'
import { cn } from './cn'
import { Spinner } from './spinner'

interface StateProps {
  icon?: ReactNode
  title: string
  description?: ReactNode
  /** The one thing to do about it. */
  action?: ReactNode
  className?: string
}

function State({ icon, title, description, action, className, ...props }: StateProps & { role?: 'alert' }) {
  return (
    <div
      {...props}
      className={cn(
        'm-auto flex max-w-88 flex-col items-center px-6 py-10 text-center text-balance',
        className,
      )}
    >
      {icon && (
        <span className="mb-3 text-faint-foreground [&_.lucide]:size-6 [&_.lucide]:stroke-[1.5]">{icon}</span>
      )}
      <p className="font-semibold">{title}</p>
      {description && <div className="mt-1 text-muted-foreground">{description}</div>}
      {action && <div className="mt-4 flex gap-2">{action}</div>}
    </div>
  )
}

/** Says that there is nothing yet, and how that changes. */
export function EmptyState(props: StateProps) {
  return <State {...props} />
}

interface FailureStateProps {
  /** What could not be done, such as "Couldn't load the members". */
  title: string
  /** Why, and what helps. */
  description?: ReactNode
  onRetry?: () => void
  isRetrying?: boolean
}

export function FailureState({ onRetry, isRetrying, ...props }: FailureStateProps) {
  return (
    <State
      {...props}
      role="alert"
      icon={<CircleAlert />}
      action={
        onRetry && (
          <Button busy={isRetrying} onClick={onRetry}>
            Try again
          </Button>
        )
      }
    />
  )
}

interface FailureNoteProps {
  /** What helps, as in "Try again" or "Dismiss". */
  action?: { label: string; onClick: () => void } | false | undefined
  className?: string
  children: ReactNode
}

/** Says what went wrong above the things that it concerns, which stay. */
export const FailureNote = ({ action, className, children }: FailureNoteProps) => (
  <div
    role="alert"
    className={cn('flex items-center gap-3 rounded-lg bg-danger/10 px-3 py-2 text-danger', className)}
  >
    <div className="min-w-0 flex-1 wrap-anywhere">{children}</div>
    {action && (
      <Button variant="ghost" className="-my-1" onClick={action.onClick}>
        {action.label}
      </Button>
    )}
  </div>
)

/** Stands where something will be in a moment, and says what. */
export const LoadingNote = ({ className, children }: { className?: string; children: ReactNode }) => (
  <output className={cn('flex items-center gap-2 text-muted-foreground', className)}>
    <Spinner />
    {children}
  </output>
)

/** In the place of a list that has nothing yet: as wide as the list will be. */
export const EmptyList = (props: StateProps) => (
  <div className="flex rounded-lg border border-dashed">
    <EmptyState {...props} />
  </div>
)

/** Says in a line beside a control what went wrong with it; nothing while nothing has. */
export const FailureLine = ({ className, children }: { className?: string; children: ReactNode }) =>
  children ? (
    <p role="alert" className={cn('text-sm wrap-anywhere text-danger', className)}>
      {children}
    </p>
  ) : null
