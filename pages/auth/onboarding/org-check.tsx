import { PageToCome } from '@/ui/page-to-come'

export const OrgCheck = () => <PageToCome name="Welcome" />
