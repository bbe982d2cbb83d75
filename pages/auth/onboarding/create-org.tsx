/*
 * Creates a workspace from a name, makes it the current one and leads on to the role step. The
 * work is split so that a failed attempt can be repeated: two refs remember what earlier attempts
 * did, and each new attempt skips what is already done. Submission state comes from
 * `useSubmission`, which runs `create` and holds the failure shown under the field. The same page
 * serves a first workspace and an additional one, with different texts and another way back.
 */
import { Building2 } from 'lucide-react'
import { useRef, useState } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { trackEvent } from '@/core/analytics'
import { authApi } from '@/core/endpoints/account'
import { orgsApi } from '@/core/endpoints/organisation'
import { messageOf } from '@/core/message-of'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { AuthForm, Onward } from '../auth-layout'
import { useSubmission } from '../use-submission'
import { OnboardingLayout } from './onboarding-layout'

/**
 * Only colours the counter. A longer name can still be submitted.
 */
const FITTING_LENGTH = 50

export function CreateOrg() {
  const { dbUser, workspaces, refreshWorkspaces, refreshOnboardingStatus } = useAuth()
  const navigate = useNavigate()
  const [query] = useSearchParams()
  // Changes the wording and the target of Go back; creating works the same in both modes.
  const isAdding = query.get('mode') === 'add-workspace'
  const { isBusy, failure, submit } = useSubmission()
  // A suggestion for the first render, such as "Ann's Workspace". A `dbUser` that arrives later
  // does not overwrite the field.
  const [name, setName] = useState(dbUser?.name ? `${dbUser.name}'s Workspace` : '')
  /** A second attempt goes on with the workspace that the first one made. */
  const createdId = useRef<string>(undefined)

  /** Of the workspaces before the first attempt. It may have made another though its answer got lost. */
  const earlierIds = useRef<string[]>(undefined)

  // The first call only notes which workspaces exist and returns undefined without a request.
  // Later calls fetch the current list and look for a new one of this name. Example: a and b were
  // known, the answer to the first attempt got lost, and the list now holds a, b and c. If c bears
  // the name, it is adopted instead of creating a second one.
  const findCreated = async () => {
    // Read before the next line fills the ref; otherwise the first call would already look like a
    // repeat.
    const known = earlierIds.current
    earlierIds.current ??= workspaces.map(({ company_id }) => company_id)
    if (!known) return undefined
    // Compares the trimmed name, since that is what `createOrg` was given. If the list can't be
    // loaded, the attempt fails here and creates nothing.
    return (await authApi.getUserOrgs()).find(
      ({ company_id, company }) => company.name === name.trim() && !known.includes(company_id),
    )
  }

  const create = async () => {
    try {
      if (!createdId.current) {
        const { company } = (await findCreated()) ?? (await orgsApi.createOrg(name.trim()))
        // Stored before the refreshes below, so if one of them fails, the next attempt repeats
        // only the refreshes.
        createdId.current = company.id
        trackEvent('onboarding_workspace_created', { name_length: name.trim().length })
      }
      await refreshWorkspaces(createdId.current)
      // An empty status counts as a failure: the user stays on this page and can submit again.
      if (!(await refreshOnboardingStatus()))
        throw new Error('Failed to open the workspace. Please try again.')
    } catch (error) {
      // Logged and tracked here, then thrown on so that `submit` learns of the failure and the
      // navigation below is not reached.
      console.error('Failed to create org:', error)
      trackEvent('onboarding_workspace_create_failed', { error: messageOf(error, 'unknown') })
      throw error
    }
    // In place of this page: coming back to it would make another workspace.
    await navigate(ROUTES.ONBOARDING_ROLE, { replace: true })
  }

  const goBack = () => {
    if (query.get('from') === 'workspace-selector') {
      void navigate(`${ROUTES.SELECT_WORKSPACE}?from=add-workspace`)
    } else {
      // Carries the mode along, so the previous page keeps treating this as an additional
      // workspace.
      void navigate(ROUTES.ONBOARDING + (isAdding ? '?mode=add-workspace' : ''))
    }
  }

  return (
    <OnboardingLayout
      currentStep="org"
      title={isAdding ? 'Sign in to another workspace' : 'Name your workspace'}
      subtitle={
        isAdding
          ? "Create another workspace for this account. You'll be able to switch to it from the sidebar."
          : 'Give your workspace a unique identity. This is usually your company or team name'
      }
    >
      <AuthForm onSubmit={(form) => submit(form, create, 'Failed to create organization')}>
        <Field
          label="Workspace Name"
          error={failure?.message}
          hint={
            <span className="flex justify-between">
              Choose something memorable and unique
              <span className={cn('tabular-nums', lengthColor(name.length))}>{name.length}/100</span>
            </span>
          }
          className="group"
        >
          <Input
            icon={<Building2 className="transition-colors group-focus-within:text-primary" />}
            name="organization"
            autoComplete="organization"
            placeholder="Enter your workspace name"
            readOnly={isBusy}
            value={name}
            onChange={(event) => setName(event.target.value)}
            onFocus={(event) => event.target.select()}
          />
        </Field>
        <Button type="submit" variant="primary" size="lg" busy={isBusy} disabled={!name.trim()}>
          {isBusy ? 'Creating workspace...' : <Onward>Create Workspace</Onward>}
        </Button>
      </AuthForm>
      <Button variant="ghost" size="lg" disabled={isBusy} onClick={goBack}>
        Go back
      </Button>
    </OnboardingLayout>
  )
}

/**
 * 0 gives no colour, 1 to 50 the primary one, 51 and more the danger one. The length includes
 * outer spaces, which are trimmed only on sending.
 */
const lengthColor = (length: number): string | false =>
  length > FITTING_LENGTH ? 'text-danger' : length > 0 && 'text-primary'
