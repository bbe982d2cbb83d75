import { PageToCome } from '@/ui/page-to-come'

export const CompanyMemory = () => <PageToCome name="Shared memory" />
