import { PageToCome } from '@/ui/page-to-come'

export const HowHeard = () => <PageToCome name="How you heard of Orvel" />
