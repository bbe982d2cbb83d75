import { PageToCome } from '@/ui/page-to-come'

export const InviteLanding = () => <PageToCome name="Invitation" />
