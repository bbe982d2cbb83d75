import { PageToCome } from '@/ui/page-to-come'

export const OAuthConsent = () => <PageToCome name="Allow an outside app" />
