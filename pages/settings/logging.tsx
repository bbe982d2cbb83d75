import { PageToCome } from '@/ui/page-to-come'

export const Logging = () => <PageToCome name="Activity" />
