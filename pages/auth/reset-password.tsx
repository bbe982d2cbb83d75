import { PageToCome } from '@/ui/page-to-come'

export const ResetPassword = () => <PageToCome name="Reset password" />
