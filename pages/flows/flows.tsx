import { PageToCome } from '@/ui/page-to-come'

export const Flows = () => <PageToCome name="Flows" />
