/** The routes of skills, and what their pages are called. */
import { capitalizeWords } from './capitalize'
import { ROUTES } from './paths'

const BELOW_SKILLS = `${ROUTES.SKILLS}/`

export const formatSkillName = capitalizeWords
export const formatSkillCategory = capitalizeWords

/** The slash between category and name stays one. */
export const skillDetailPath = (slug: string): string => BELOW_SKILLS + slug

export const skillEditPath = (slug: string): string => `${skillDetailPath(slug)}/edit`

const segmentsBelowSkills = (path: string): string[] =>
  path.startsWith(BELOW_SKILLS) ? path.slice(BELOW_SKILLS.length).split('/').filter(Boolean) : []

const isEditorPath = (path: string): boolean => segmentsBelowSkills(path).at(-1) === 'edit'

export const skillSlugFromPath = (path: string): string | undefined =>
  segmentsBelowSkills(path)
    .slice(0, isEditorPath(path) ? -1 : undefined)
    .join('/') || undefined

/** Null outside the skills. */
export function skillsPageTitle(path: string, skillName = ''): string | null {
  if (path !== ROUTES.SKILLS && !path.startsWith(BELOW_SKILLS)) return null
  const slug = skillSlugFromPath(path)
  if (!slug) return isEditorPath(path) ? 'Edit skill' : 'Skills'
  const name = formatSkillName(skillName.trim() || slug.split('/').at(-1)!)
  return isEditorPath(path) ? `Edit ${name}` : name
}

/** From the parameters of a route, which names a skill by one segment or by two. */
export const skillSlugFromParams = ({
  category,
  name,
  skillSlug,
}: Readonly<Partial<Record<'category' | 'name' | 'skillSlug', string>>>): string | undefined =>
  category && name ? `${category}/${name}` : skillSlug

export const findSkillBySlug = <Skill extends { slug: string }>(
  skills: readonly Skill[],
  slug: string | null | undefined,
): Skill | undefined => {
  const wanted = slug?.replace(/^\/+/, '')
  return wanted ? skills.find((skill) => skill.slug === wanted) : undefined
}
