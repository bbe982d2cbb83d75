import { PageToCome } from '@/ui/page-to-come'

export const Goals = () => <PageToCome name="Your goals" />
