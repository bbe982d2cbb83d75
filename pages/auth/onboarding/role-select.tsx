/*
 * Asks for the visitor's role, keeps the pick in component state and, on submit, stores it in
 * sessionStorage, reports it and moves on to the source step.
 */
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { trackEvent } from '@/core/analytics'
import { writeStored } from '@/core/page-storage'
import { ROUTES } from '@/core/paths'
import { AuthForm } from '../auth-layout'
import { ChoiceGrid } from './choice-grid'
import { ContinueButton, OnboardingLayout } from './onboarding-layout'
import { ONBOARDING_ROLES } from './questions'

export function RoleSelect() {
  const navigate = useNavigate()
  // Takes the last entry of the list that the grid reports; an empty list leaves the former role
  // in place, so a pick can be replaced but not removed.
  const [role, setRole] = useState<string>()

  const submit = () => {
    // Ignores a submit without a pick, and narrows `role` to a string for the calls below.
    if (!role) return
    writeStored('sessionStorage', 'onboarding_role', role)
    trackEvent('onboarding_role_selected', { role })
    void navigate(ROUTES.ONBOARDING_SOURCE)
  }
  return (
    <OnboardingLayout
      currentStep="role"
      title="What's your role?"
      subtitle="This helps us personalize your experience"
    >
      <AuthForm onSubmit={submit}>
        <ChoiceGrid
          label="Your role"
          choices={ONBOARDING_ROLES}
          chosen={role ? [role] : []}
          onChange={(chosen) => setRole(chosen.at(-1) ?? role)}
        />
        <ContinueButton disabled={!role} />
      </AuthForm>
    </OnboardingLayout>
  )
}
