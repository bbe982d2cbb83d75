/*
 * Renders two onboarding steps that each take a single answer: the visitor's role, then where they
 * heard of the product. Both use one shared form that holds the current pick and hands it over on
 * submit, while each step supplies its texts, its choices and a save function. Saving stores the
 * answer in sessionStorage, then reports an analytics event, then navigates: role leads to source,
 * and source leads to goals.
 */
import { MessageCircle, Newspaper, Search, Users } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { useNavigate } from 'react-router'
import { trackEvent } from '@/core/analytics'
import { tryToStore, writeStored } from '@/core/page-storage'
import { ROUTES } from '@/core/paths'
import { AuthForm, FormError } from '../auth-layout'
import { ChoiceGrid } from './choice-grid'
import { LinkedinMark, XMark, YoutubeMark } from './network-marks'
import { ContinueButton, OnboardingLayout } from './onboarding-layout'
import { ONBOARDING_ROLES } from './questions'

const REFERRAL_SOURCES = [
  { id: 'search', title: 'Search engine', icon: <Search /> },
  { id: 'referral', title: 'Friend or colleague', icon: <Users /> },
  { id: 'twitter', title: 'Twitter / X', icon: <XMark /> },
  { id: 'linkedin', title: 'LinkedIn', icon: <LinkedinMark /> },
  { id: 'youtube', title: 'YouTube', icon: <YoutubeMark /> },
  { id: 'hackernews', title: 'Hacker News', icon: <Newspaper /> },
  { id: 'reddit', title: 'Reddit', icon: <MessageCircle /> },
  { id: 'other', title: 'Other', icon: <MessageCircle /> },
]

interface OneAnswerProps
  extends
    Pick<ComponentProps<typeof ChoiceGrid>, 'label' | 'choices'>,
    Omit<ComponentProps<typeof OnboardingLayout>, 'children'> {
  failure?: string | undefined
  /**
   * Called on submit with the id of the chosen entry, not its title.
   */
  onAnswer: (answer: string) => void
}

/**
 * Props that the form doesn't use itself go to the page layout unchanged.
 */
function OneAnswer({ label, choices, failure, onAnswer, ...page }: OneAnswerProps) {
  // Undefined until the first pick, and the continue button is disabled for as long; the `answer!`
  // below relies on that. The grid reports a list, of which only the last entry counts: ['search',
  // 'reddit'] makes the answer 'reddit'. An empty list keeps the former answer, so a pick can be
  // changed but not undone.
  const [answer, setAnswer] = useState<string>()
  return (
    <OnboardingLayout {...page}>
      <AuthForm onSubmit={() => onAnswer(answer!)}>
        <ChoiceGrid
          label={label}
          choices={choices}
          chosen={answer ? [answer] : []}
          onChange={(chosen) => setAnswer(chosen.at(-1) ?? answer)}
        />
        <FormError>{failure}</FormError>
        <ContinueButton disabled={!answer} />
      </AuthForm>
    </OnboardingLayout>
  )
}

export function RoleSelect() {
  const navigate = useNavigate()
  const save = (role: string) => {
    writeStored('sessionStorage', 'onboarding_role', role)
    trackEvent('onboarding_role_selected', { role })
    void navigate(ROUTES.ONBOARDING_SOURCE)
  }
  return (
    <OneAnswer
      currentStep="role"
      title="What's your role?"
      subtitle="This helps us personalize your experience"
      label="Your role"
      choices={ONBOARDING_ROLES}
      onAnswer={save}
    />
  )
}

export function HowHeard() {
  const navigate = useNavigate()
  const [failure, setFailure] = useState<string>()
  const save = (source: string) => {
    // When storing fails the visitor stays here with a message and the pick intact, and neither
    // the event nor the navigation happens, so the same answer can be submitted again.
    if (!tryToStore('sessionStorage', 'onboarding_source', source)) {
      setFailure('Failed to save your preference. Please try again.')
      return
    }
    trackEvent('onboarding_source_selected', { source })
    void navigate(ROUTES.ONBOARDING_GOALS)
  }
  return (
    <OneAnswer
      currentStep="source"
      title="How did you hear about us?"
      subtitle="Help us understand where our users come from"
      label="Where you heard about us"
      choices={REFERRAL_SOURCES}
      failure={failure}
      onAnswer={save}
    />
  )
}
