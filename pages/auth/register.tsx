import { PageToCome } from '@/ui/page-to-come'

export const Register = () => <PageToCome name="Create account" />
