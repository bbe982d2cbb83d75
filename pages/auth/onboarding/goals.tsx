/*
 * Offers goals that fit the role chosen earlier, joins the picks and an optional note into one
 * text, and saves it together with the role and referral source. Those two answers reach this page
 * through session storage and are removed once saved. Where the user goes next depends on whether
 * they created the workspace: creators are asked to invite others, everyone else enters the
 * dashboard.
 */
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { trackEvent } from '@/core/analytics'
import { authApi } from '@/core/endpoints/account'
import { clearOnboardingResume } from '@/core/onboarding-resume'
import { readStored, writeStored } from '@/core/page-storage'
import { ROUTES } from '@/core/paths'
import { Field } from '@/ui/field'
import { TextArea } from '@/ui/input'
import { AuthForm, FormError } from '../auth-layout'
import { useSubmission } from '../use-submission'
import { ChoiceGrid } from './choice-grid'
import { ContinueButton, OnboardingLayout } from './onboarding-layout'
import {
  composeGoalsText,
  goalNoteExample,
  goalRoleLabel,
  goalsForRole,
  MOST_NOTE_CHARACTERS,
} from './questions'

/** Saves this answer and those of the two steps before it. */
export function Goals() {
  const { dbUser, onboardingStatus, refreshOnboardingStatus } = useAuth()
  const navigate = useNavigate()
  const { isBusy, failure, submit } = useSubmission()
  // Read once and held in state. `save` empties the stored value, and reading it on each render
  // would swap the offered goals while the page is still visible.
  const [role] = useState(() => readStored('sessionStorage', 'onboarding_role'))
  const [chosen, setChosen] = useState<string[]>([])
  const [note, setNote] = useState('')
  const goals = goalsForRole(role)
  // Composed anew on each render, because it also decides whether Continue is enabled: an empty
  // text disables it.
  const text = composeGoalsText(goals, chosen, note)

  const save = async () => {
    // `||` rather than `??`, so an empty stored value becomes "other" as well.
    const how_heard = readStored('sessionStorage', 'onboarding_source') || 'other'
    // `explain` covers this request alone. Errors from the steps below reach `submit` with their
    // own message.
    await authApi.saveOnboarding({ job_role: role || 'other', how_heard, goals: text }).catch(explain)
    trackEvent('onboarding_goals_selected', { goals: chosen.join(','), has_note: note.trim() !== '' })
    // Cleared only after the server has accepted the answers; a failed save leaves both in place
    // for the next attempt.
    writeStored('sessionStorage', 'onboarding_role', null)
    writeStored('sessionStorage', 'onboarding_source', null)

    const status = await refreshOnboardingStatus()
    // Either status is enough: the fresh one, or the one held before the save in case the reload
    // returned nothing.
    if (status?.is_org_creator || onboardingStatus?.is_org_creator) {
      await navigate(ROUTES.ONBOARDING_INVITE)
    } else {
      // Onboarding ends here for someone who joined. The resume point must go, since this step's
      // layout had saved one for this page.
      clearOnboardingResume(dbUser?.id)
      await navigate(ROUTES.DASHBOARD)
    }
  }

  const roleLabel = goalRoleLabel(role)
  return (
    <OnboardingLayout
      currentStep="goals"
      title="What are you looking for?"
      subtitle={
        roleLabel
          ? `Based on your ${roleLabel} role, pick what you want help with.`
          : 'Pick what you want help with. A note is optional.'
      }
    >
      <AuthForm onSubmit={(form) => submit(form, save)}>
        <ChoiceGrid label="Your goals" choices={goals} chosen={chosen} onChange={setChosen} />
        <Field
          label="Anything more specific?"
          aside={<span className="text-muted-foreground">Optional</span>}
          hint={
            <span className="block text-right tabular-nums">
              {note.length} / {MOST_NOTE_CHARACTERS}
            </span>
          }
        >
          <TextArea
            placeholder={goalNoteExample(role)}
            maxLength={MOST_NOTE_CHARACTERS}
            value={note}
            onChange={(event) => setNote(event.target.value)}
            className="min-h-19"
          />
        </Field>
        <FormError>{failure?.message}</FormError>
        <ContinueButton disabled={!text} busy={isBusy} />
      </AuthForm>
    </OnboardingLayout>
  )
}

/**
 * Returning `never` tells TypeScript that the chain does not continue after a failure. The user
 * sees the plain message, and the original error stays in `cause`.
 */
function explain(error: unknown): never {
  console.error('Failed to save goals:', error)
  throw new Error('Failed to save your goals. Please try again.', { cause: error })
}
