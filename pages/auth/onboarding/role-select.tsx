import { PageToCome } from '@/ui/page-to-come'

export const RoleSelect = () => <PageToCome name="Your role" />
