/*
 * Centres a labelled spinner while the body of a section loads.
 */
import { Spinner } from '@/ui/spinner'

export const LoadingTab = () => (
  <div className="grid place-items-center py-16 text-muted-foreground">
    <Spinner label="Loading" className="size-5" />
  </div>
)
