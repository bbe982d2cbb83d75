import { useDocumentTitle, withTitleSuffix } from '@/core/page-meta'
import { BusyNote } from './busy-note'

/** Shown wherever a page loads while a sign-in completes. */
export const SigningInStatus = () => <BusyNote title="Signing you in">This can take a moment.</BusyNote>

/** A page that has nothing else to show. */
export function SigningInPage() {
  useDocumentTitle(withTitleSuffix('Signing in'))
  return <SigningInStatus />
}
