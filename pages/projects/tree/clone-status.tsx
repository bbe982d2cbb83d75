/*
 * Tells the user how the cloning of a repository goes, as a box with its steps and as a
 * placeholder for the files. Both take the same props and branch on `hasFailed`, so each knows a
 * clone that runs and one that failed, but none that is done. They hold no state: a click calls
 * `onRestart`, and the parent passes the outcome back in.
 */
import { CircleAlert, CircleDashed, GitBranch } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/button'
import { Spinner } from '@/ui/spinner'
import { EmptyState } from '@/ui/states'
import { canUseLocalProjectFiles } from '@/files/local-clone'

interface CloneProps {
  /**
   * False means that the clone is still under way, not that it has succeeded.
   */
  hasFailed: boolean
  /** Of the repository. */
  name: string | undefined
  /**
   * Disables the button, so that a second click can't start another attempt meanwhile, and changes
   * its words.
   */
  isRestarting: boolean
  /**
   * The box offers this only after a failure, the placeholder also during the clone, for one that
   * is stuck.
   */
  onRestart: () => void
}

/**
 * A given `className` replaces the muted colour instead of joining it, since two text colours on
 * one element would leave the choice to the order of the style sheet.
 */
const Step = ({
  icon,
  children,
  className,
}: {
  icon: ReactNode
  children: ReactNode
  className?: string
}) => (
  <p className={`flex items-center gap-2 text-sm ${className ?? 'text-muted-foreground'}`}>
    {icon}
    {children}
  </p>
)

/** How far the repository is on its way to the project. */
export const CloneBox = ({ hasFailed, name, isRestarting, onRestart }: CloneProps) => (
  <section
    aria-label="Repository"
    className="m-3 mb-1 flex flex-col gap-2 rounded-lg border bg-surface-main p-3"
  >
    <p className="flex items-center gap-2 font-medium">
      <GitBranch className="text-muted-foreground" />
      <span className="truncate">{name ?? 'Repository'}</span>
    </p>
    {hasFailed ? (
      <Step icon={<CircleAlert />} className="text-danger">
        Cloud clone failed
      </Step>
    ) : (
      <Step icon={<Spinner />}>Cloning repository to cloud workspace…</Step>
    )}
    {canUseLocalProjectFiles() && <Step icon={<CircleDashed />}>Local clone (waiting for cloud)…</Step>}
    {hasFailed && (
      <>
        <p className="text-sm text-muted-foreground">
          Failed to clone {name ?? 'the repository'}. Check the GitHub App integration, then retry.
        </p>
        <Button className="self-start" disabled={isRestarting} onClick={onRestart}>
          {isRestarting ? 'Retrying…' : 'Retry clone'}
        </Button>
      </>
    )}
  </section>
)

/** Stands in the place of the files. */
export const ClonePlaceholder = ({ hasFailed, name, isRestarting, onRestart }: CloneProps) =>
  hasFailed ? (
    <EmptyState
      icon={<CircleAlert />}
      title="Clone failed"
      description="Files stay unavailable until the repository can be cloned successfully."
      action={
        <Button disabled={isRestarting} onClick={onRestart}>
          {isRestarting ? 'Retrying…' : 'Retry clone'}
        </Button>
      }
    />
  ) : (
    <EmptyState
      icon={<Spinner />}
      title="Preparing project…"
      description={`${name ?? 'The repository'} is being cloned into your project workspace. Files and agents unlock when ready.`}
      action={
        <Button disabled={isRestarting} onClick={onRestart}>
          {isRestarting ? 'Restarting…' : 'Stuck? Restart clone'}
        </Button>
      }
    />
  )
