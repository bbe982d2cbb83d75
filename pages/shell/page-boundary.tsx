import { Component, type ReactNode, Suspense, useEffect, useState } from 'react'
import { useLocation } from 'react-router'
import { useHasNetwork } from '@/core/realtime/presence'
import { Button } from '@/ui/button'
import { Spinner } from '@/ui/spinner'
import { EmptyState, FailureState } from '@/ui/states'

/**
 * The deployed pages have changed since this one was loaded, and took the missing piece with them. Some servers answer
 * with a document in its place.
 */
const isChunkLoadError = (error: unknown): boolean =>
  /dynamically imported module|importing a module script failed|error loading dynamically|unable to preload|javascript mime type/i.test(
    String(error),
  )

function RouteErrorBoundary({ error, onReset }: { error: unknown; onReset: () => void }) {
  const hasNetwork = useHasNetwork()
  const { pathname } = useLocation()
  const [failed] = useState({ isOffline: !hasNetwork, pathname })
  // Without a network only what was missing fails: other pages may be there.
  const isLeft = failed.isOffline && pathname !== failed.pathname
  useEffect(() => {
    if (isLeft) onReset()
  }, [isLeft, onReset])
  if (!isChunkLoadError(error))
    return <FailureState title="This page hit an unexpected error." onRetry={onReset} />
  if (!hasNetwork)
    return (
      <EmptyState
        title="You are offline."
        description="This has not been opened here before, and can only be loaded with a connection."
      />
    )
  return (
    <EmptyState
      title={failed.isOffline ? 'You are online again.' : 'A newer version of Orvel is available.'}
      action={<Button onClick={() => location.reload()}>Reload</Button>}
    />
  )
}

const Loading = () => (
  <div className="grid min-h-[50vh] flex-1 place-items-center text-muted-foreground">
    <Spinner label="Loading" className="size-6" />
  </div>
)

interface PageBoundaryProps {
  /** Stands in until the page has loaded. */
  loading?: ReactNode
  children: ReactNode
}

/** Keeps the shell standing while a page loads and when one fails; the failure stays until the user acts. */
export class PageBoundary extends Component<PageBoundaryProps, { error?: unknown }> {
  override state: { error?: unknown } = {}

  static getDerivedStateFromError(error: unknown) {
    return { error }
  }

  override render() {
    const { error } = this.state
    if (error !== undefined)
      return <RouteErrorBoundary error={error} onReset={() => this.setState({ error: undefined })} />
    const { loading = <Loading />, children } = this.props
    return <Suspense fallback={loading}>{children}</Suspense>
  }
}
