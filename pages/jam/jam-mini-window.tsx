import { PageToCome } from '@/ui/page-to-come'

export const JamMiniWindow = () => <PageToCome name="Call" />
