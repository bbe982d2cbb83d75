import { type FormEvent, useState } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { PageMeta, withTitleSuffix } from '@/core/page-meta'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { safeNextPath } from './sign-in-links'

/** Signs in with an e-mail address and a password. */
export function LoginPage() {
  const { signIn } = useAuth()
  const navigate = useNavigate()
  const [parameters] = useSearchParams()
  const [failure, setFailure] = useState('')
  const [busy, setBusy] = useState(false)

  const submit = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    const form = new FormData(event.currentTarget)
    setFailure('')
    setBusy(true)
    try {
      await signIn(form.get('email') as string, form.get('password') as string)
      await navigate(safeNextPath(parameters.get('next')) ?? ROUTES.DASHBOARD, { replace: true })
    } catch (error) {
      setFailure(error instanceof Error ? error.message : 'Sign in failed')
      setBusy(false)
    }
  }

  return (
    <form className="m-auto flex w-full max-w-88 flex-col gap-4 p-6" onSubmit={(event) => void submit(event)}>
      <PageMeta title={withTitleSuffix('Log in')} description="Log in to Orvel." noindex />
      <h1 className="text-xl font-semibold">Log in to Orvel</h1>
      <Field label="Email">
        <Input name="email" type="email" autoComplete="username" required />
      </Field>
      <Field label="Password" error={failure}>
        <Input name="password" type="password" autoComplete="current-password" required />
      </Field>
      <Button type="submit" variant="primary" size="lg" busy={busy}>
        Sign in
      </Button>
    </form>
  )
}
