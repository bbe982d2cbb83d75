import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from './button'
import { cn } from './cn'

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
      {description && <p className="mt-1 text-muted-foreground">{description}</p>}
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
  className?: string
}

export function FailureState({ onRetry, ...props }: FailureStateProps) {
  return (
    <State
      {...props}
      role="alert"
      icon={<CircleAlert />}
      action={onRetry && <Button onClick={onRetry}>Try again</Button>}
    />
  )
}
