/*
 * Keeps the skills that agents can follow, each a small set of files around one root file, and
 * serves them to pages and to the agents' side through skillText. Built-in and custom skills share
 * a single list per world, and the company id decides who sees an entry and whether it may be
 * changed. Reading goes through the visible part of that list, while changes demand a skill that
 * the workspace owns. Creating and forking both end in the same step, which forms the slug and
 * refuses duplicates.
 */
import type { WorkspaceSkillFile } from '@/core/endpoints/skills'
import type { WorkspaceSkill } from '@/core/records'

import { del, filled, found, get, post, put, Refusal, text } from '../http/call'
import type { Caller, CallContext } from '../http/call'
import { omit } from '../fields'
import { requireCompany } from '../people/people'
import { builtIn, custom } from '../seed/skills'
import { isoNow, stableId, worldPart } from '../world'

interface StoredSkill extends WorkspaceSkill {
  /** None for the built-in ones, which every workspace has. */
  company_id: string | null
  /**
   * Includes the root file, whose content is what skillText hands out; recordOf strips the files
   * from listings.
   */
  files: WorkspaceSkillFile[]
}

const ROOT_FILE = 'SKILL.md'

/**
 * The front matter repeats name and description as they are when the text is made; a later change
 * of the description alone does not rewrite it.
 */
const rootText = (name: string, description: string, body: string) =>
  `---\nname: ${name}\ndescription: ${description}\n---\n\n${body}\n`

/**
 * Built from the seed data for each world and then changed in place by the routes, so the array
 * itself is the store.
 */
const skills = worldPart((world) => {
  const now = isoNow(world)
  const general = Object.entries(builtIn).flatMap(([category, entries]) =>
    Object.entries(entries).map(([name, description]): StoredSkill => ({
      slug: `${category}/${name}`,
      name,
      category,
      description,
      source: 'builtin',
      company_id: null,
      files: [{ path: ROOT_FILE, content: rootText(name, description, `# ${name}`) }],
    })),
  )
  const own = custom.map(
    ({ category, name, description, author, files }): StoredSkill & Record<string, unknown> => ({
      slug: `${category}/${name}`,
      name,
      category,
      description,
      source: 'custom',
      company_id: stableId('workspace northwind'),
      created_by: stableId(`user ${author}`),
      updated_at: now,
      files: Object.entries(files).map(([path, content]) => ({ path, content })),
    }),
  )
  return [...own, ...general]
})

/**
 * Returns a new array holding the stored objects themselves. Edits to a skill found here therefore
 * reach the store, but adding or removing has to be done on the full list.
 */
const skillsOf = (context: Caller): StoredSkill[] => {
  const companyId = requireCompany(context)
  return skills(context.world).filter((skill) => skill.company_id === null || skill.company_id === companyId)
}

/** What a skill of the workspace tells agents to do. */
export const skillText = (caller: Caller, slug: string): string | undefined =>
  skillsOf(caller)
    .find((one) => one.slug === slug)
    ?.files.find(({ path }) => path === ROOT_FILE)?.content

const requireSkill = (context: CallContext): StoredSkill =>
  found(
    skillsOf(context).find((one) => one.slug === context.params.slug),
    'There is no such skill.',
  )

/**
 * Anything that changes or deletes must use this one and not requireSkill, since built-in entries
 * are shared by all workspaces.
 */
function requireOwnSkill(context: CallContext): StoredSkill {
  const skill = requireSkill(context)
  if (skill.company_id === null) throw new Refusal(403, 'Built-in skills cannot be changed. Fork it instead.')
  return skill
}

const recordOf = (skill: StoredSkill): WorkspaceSkill => omit(skill, 'company_id', 'files')

/**
 * Each run of other characters becomes one hyphen, and then one is cut from either end: " My
 * Skill! " gives "my-skill". A value of only punctuation ends up empty and yields the fallback.
 */
const slugPart = (value: unknown, fallback: string) =>
  text(value)
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '') || fallback

function addSkill(context: CallContext, fields: Partial<StoredSkill> & { files: WorkspaceSkillFile[] }) {
  // The empty fallback is deliberate, so that a name without usable characters meets the check for
  // a missing name.
  const name = filled(slugPart(context.body.name, ''), 'A skill needs a name.')
  const category = slugPart(context.body.category, 'custom')
  const slug = `${category}/${name}`
  // Only visible skills are compared, so two workspaces may use the same slug, but neither can
  // take that of a built-in one.
  if (skillsOf(context).some((skill) => skill.slug === slug))
    throw new Refusal(409, `There is a skill ${slug} already.`)
  // The given fields are spread first so that they cannot override the slug, source or owner set
  // here.
  const skill: StoredSkill = {
    ...fields,
    slug,
    name,
    category,
    source: 'custom',
    company_id: context.companyId,
  }
  skills(context.world).unshift(skill)
  return recordOf(skill)
}

function readFiles(value: unknown): WorkspaceSkillFile[] {
  const files = (Array.isArray(value) ? (value as Record<string, unknown>[]) : []).map(
    ({ path, content }) => ({
      path: text(path),
      content: text(content),
    }),
  )
  if (!files.some(({ path }) => path === ROOT_FILE))
    throw new Refusal(400, `The file ${ROOT_FILE} is missing.`)
  // Refuses empty and absolute paths and any containing two dots in a row, so "a..b" is turned
  // down as well.
  if (files.some(({ path }) => !path || path.startsWith('/') || path.includes('..')))
    throw new Refusal(400, 'One of the paths is not allowed.')
  return files
}

export const workspaceSkills = [
  get<{ items: WorkspaceSkill[] }>('/workspace-skills', (context) => ({
    items: skillsOf(context).map(recordOf),
  })),
  post<WorkspaceSkill>('/workspace-skills', (context) => {
    const description = text(context.body.description)
    const name = text(context.body.name).trim()
    const content = text(context.body.content) || rootText(name, description, `# ${name}`)
    return addSkill(context, { description, files: [{ path: ROOT_FILE, content }] })
  }),
  post<WorkspaceSkill>('/workspace-skills/:slug/fork', (context) => {
    const { description, files } = requireSkill(context)
    // The files are copied deeply; otherwise editing the fork would also change the skill it came
    // from.
    return addSkill(context, { description, files: structuredClone(files) })
  }),
  put<WorkspaceSkill>('/workspace-skills/:slug', (context) => {
    const skill = requireOwnSkill(context)
    const { files, description, content } = context.body
    // Files are taken over before content, so when both are sent, content wins for the root file
    // and the other new files remain.
    if (files !== undefined) skill.files = readFiles(files)
    if (description !== undefined) skill.description = text(description)
    if (content !== undefined) {
      const others = skill.files.filter(({ path }) => path !== ROOT_FILE)
      skill.files = [{ path: ROOT_FILE, content: text(content) }, ...others]
    }
    return recordOf(skill)
  }),
  del('/workspace-skills/:slug', (context) => {
    const all = skills(context.world)
    // indexOf compares by identity, which works because the lookup returns the stored object. A
    // copy would give -1, and splice would then remove the last skill.
    all.splice(all.indexOf(requireOwnSkill(context)), 1)
  }),
  get<{ files: WorkspaceSkillFile[]; editable: boolean }>('/workspace-skills/:slug/files', (context) => {
    const { files, company_id } = requireSkill(context)
    return { files, editable: company_id !== null }
  }),
]
