import { Component, type ReactNode, Suspense } from 'react'
import { useLocation } from 'react-router'
import { useChange } from '@/core/use-change'
import { AwaitedField } from '@/core/waiting-keys'
import { Spinner } from '@/ui/spinner'
import { FailureState } from '@/ui/states'

/** Another page may be all right. */
function RouteErrorBoundary({ onReset }: { onReset: () => void }) {
  useChange(useLocation().pathname, onReset)
  return <FailureState title="This page hit an unexpected error." onRetry={onReset} />
}

const Loading = () => (
  <div className="grid min-h-[50vh] flex-1 place-items-center text-muted-foreground">
    <Spinner label="Loading" className="size-6" />
  </div>
)

interface PageBoundaryProps {
  /** The user has called for it to write there. */
  hasField?: boolean
  /** Stands in until the page has loaded. */
  loading?: ReactNode
  children: ReactNode
}

/** Keeps the shell standing while a page loads and when one fails; the failure stays until the user acts. */
export class PageBoundary extends Component<PageBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override render() {
    if (this.state.hasFailed)
      return <RouteErrorBoundary onReset={() => this.setState({ hasFailed: false })} />
    const { loading = <Loading />, hasField, children } = this.props
    const fallback = (
      <>
        {hasField && <AwaitedField />}
        {loading}
      </>
    )
    return <Suspense fallback={fallback}>{children}</Suspense>
  }
}
