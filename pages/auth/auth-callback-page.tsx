import { PageToCome } from '@/ui/page-to-come'

export const AuthCallbackPage = () => <PageToCome name="Completing your sign-in" />
