import { PageToCome } from '@/ui/page-to-come'

export const InviteTeam = () => <PageToCome name="Invite your team" />
