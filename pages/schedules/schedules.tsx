import { PageToCome } from '@/ui/page-to-come'

export const Schedules = () => <PageToCome name="Schedules" />
