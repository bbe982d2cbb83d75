import { PageToCome } from '@/ui/page-to-come'

export const Integrations = () => <PageToCome name="Integrations" />
