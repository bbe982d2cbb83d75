import type { ReactNode } from 'react'
import { Button } from '@/ui/button'
import { Spinner } from '@/ui/spinner'

export const LoadingTab = () => (
  <div className="grid place-items-center py-16 text-muted-foreground">
    <Spinner label="Loading" className="size-5" />
  </div>
)

interface TabErrorProps {
  action?: { label: string; onClick: () => void }
  children: ReactNode
}

export const TabError = ({ action, children }: TabErrorProps) => (
  <div
    role="alert"
    className="flex items-center gap-3 rounded-lg border border-danger/30 bg-danger/5 px-4 py-3 text-danger"
  >
    <p className="min-w-0 flex-1 wrap-anywhere">{children}</p>
    {action && (
      <Button variant="ghost" onClick={action.onClick}>
        {action.label}
      </Button>
    )}
  </div>
)
