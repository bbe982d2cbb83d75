import { type ReactNode, useEffect } from 'react'
import { SigningInStatus } from '@/auth/signing-in-status'
import { clearSigningInMarker, hasSigningInMarker } from '@/core/accounts/signing-in-marker'
import { cn } from '@/ui/cn'
import { Spinner } from '@/ui/spinner'

/** Shown wherever a guard or a page is still loading. */
export const RouteLoadingFallback = ({ size = 'size-8' }: { size?: string }) =>
  hasSigningInMarker() ? (
    <SigningInStatus />
  ) : (
    <Spinner label="Loading" className={cn(size, 'text-muted-foreground')} />
  )

export const FullWindow = ({ children }: { children: ReactNode }) => (
  <div className="grid min-h-dvh place-items-center">{children}</div>
)

/** Ends the signing-in state one frame after a guarded page has shown. */
export function SigningInMarkerClearer() {
  useEffect(() => {
    const frame = requestAnimationFrame(clearSigningInMarker)
    return () => cancelAnimationFrame(frame)
  }, [])
  return null
}
