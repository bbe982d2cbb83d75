/*
 * Asks for one referral source and hands it to the goals step through session storage, without a
 * request of its own. The grid allows several choices, so this page narrows them to one. Continue
 * stays disabled until something is picked.
 */
import { MessageCircle, Newspaper, Search, Users } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { trackEvent } from '@/core/analytics'
import { ROUTES } from '@/core/paths'
import { AuthForm, FormError } from '../auth-layout'
import { ChoiceGrid } from './choice-grid'
import { LinkedinMark, XMark, YoutubeMark } from './network-marks'
import { ContinueButton, OnboardingLayout } from './onboarding-layout'

/**
 * The ids are what gets stored, tracked and later saved as `how_heard`; the titles are for display
 * only.
 */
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

export function HowHeard() {
  const navigate = useNavigate()
  // The grid reports its choices in the order of clicking, so the last one wins: ['search',
  // 'reddit'] becomes "reddit". Clicking the chosen answer again reports an empty list, and the
  // old source is kept.
  const [source, setSource] = useState<string>()
  const [failure, setFailure] = useState<string>()

  const submit = () => {
    if (!source) return
    try {
      // Browsers throw here when storage is blocked or full. The user then stays on this step, as
      // the goals page would otherwise save "other".
      sessionStorage.setItem('onboarding_source', source)
    } catch {
      setFailure('Failed to save your preference. Please try again.')
      return
    }
    trackEvent('onboarding_source_selected', { source })
    void navigate(ROUTES.ONBOARDING_GOALS)
  }
  return (
    <OnboardingLayout
      currentStep="source"
      title="How did you hear about us?"
      subtitle="Help us understand where our users come from"
    >
      <AuthForm onSubmit={submit}>
        <ChoiceGrid
          label="Where you heard about us"
          choices={REFERRAL_SOURCES}
          chosen={source ? [source] : []}
          onChange={(chosen) => setSource(chosen.at(-1) ?? source)}
        />
        <FormError>{failure}</FormError>
        <ContinueButton disabled={!source} />
      </AuthForm>
    </OnboardingLayout>
  )
}
