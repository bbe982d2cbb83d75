import { PageToCome } from '@/ui/page-to-come'

export const Skills = () => <PageToCome name="Skills" />
