import { PageToCome } from '@/ui/page-to-come'

export const FlowBuilderPage = () => <PageToCome name="Flow" />
