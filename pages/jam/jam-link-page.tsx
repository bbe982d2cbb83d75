import { PageToCome } from '@/ui/page-to-come'

export const JamLinkPage = () => <PageToCome name="Join a call" />
