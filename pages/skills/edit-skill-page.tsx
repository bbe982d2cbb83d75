import { PageToCome } from '@/ui/page-to-come'

export const EditSkillPage = () => <PageToCome name="Edit skill" />
