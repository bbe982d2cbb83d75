import { useDocumentTitle, withTitleSuffix } from '@/core/page-meta'
import { Spinner } from '@/ui/spinner'

/** Shown wherever a page loads while a sign-in completes. */
export const SigningInStatus = () => (
  <output className="flex flex-col items-center p-8 text-center">
    <Spinner className="mb-4 size-6 text-muted-foreground" />
    <strong className="text-lg font-semibold">Signing you in</strong>
    <span className="text-muted-foreground">This can take a moment.</span>
  </output>
)

/** A page that has nothing else to show. */
export function SigningInPage() {
  useDocumentTitle(withTitleSuffix('Signing in'))
  return (
    <div className="m-auto">
      <SigningInStatus />
    </div>
  )
}
