import { PageToCome } from '@/ui/page-to-come'

export const SkillDetail = () => <PageToCome name="Skill" />
