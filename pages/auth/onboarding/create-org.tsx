import { PageToCome } from '@/ui/page-to-come'

export const CreateOrg = () => <PageToCome name="Create a workspace" />
