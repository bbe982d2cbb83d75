/** What a page of the shell is called: in the title bar, in the window's title and among the recent pages. */
import { ROUTES } from '@/core/paths'
import { DEFAULT_THREAD_TITLE, isNewThreadId, threadDisplayTitle } from '@/core/threads'
import { findSettingsSection } from './settings-sections'
import { skillSlugFromPath, skillsPageTitle } from '@/core/skill-paths'

type NameOf = (id: string) => string | null | undefined

/** What the things of the workspace are called; nothing for what isn't loaded. */
export interface ShellNames {
  project: NameOf
  thread: NameOf
  topic: NameOf
  dm: NameOf
  skill: NameOf
}

const PAGES: Readonly<Record<string, string>> = {
  [ROUTES.DASHBOARD]: 'Home',
  [ROUTES.GETTING_STARTED]: 'Getting started',
  [ROUTES.USERS]: 'Team Members',
  '/users': 'Team Members',
  [ROUTES.SETTINGS_GROUPS]: 'Groups',
  [ROUTES.INTEGRATIONS]: 'Integrations',
  [ROUTES.SECRETS]: 'Secrets',
  '/secrets': 'Secrets',
  [ROUTES.APPROVALS]: 'Approvals',
  [ROUTES.COMPANY_MEMORY]: 'Company memory',
  [ROUTES.LOGS]: 'Activity',
  [ROUTES.FLOWS]: 'Flows',
  [ROUTES.SCHEDULES]: 'Schedules',
}

/** The first segment of a path names these, whatever follows. */
const SECTIONS: Readonly<Record<string, string>> = {
  app: 'Integrations',
  notifications: 'Notifications',
  canvas: 'Canvas',
  browsers: 'Browsers',
  flows: 'Flow builder',
}

interface PageLabel {
  label: string
  /** False while the thing that the page shows has no name here yet. */
  isKnown: boolean
}

const always = (label: string): PageLabel => ({ label, isKnown: true })

const named = (name: string | null | undefined, fallback: string): PageLabel =>
  name?.trim() ? always(name.trim()) : { label: fallback, isKnown: false }

export function shellPageLabel(path: string, names: ShellNames): PageLabel {
  const page = PAGES[path] ?? skillsPageTitle(path, names.skill(skillSlugFromPath(path) ?? '') ?? '')
  if (page) return always(page)

  const segments = path.split('/').filter(Boolean)
  const [section = '', id = '', threadId] = segments
  switch (section) {
    case 'settings':
      return always(findSettingsSection(id)?.label ?? 'Settings')
    case 'p': {
      const project = named(names.project(id), threadId ? 'Thread' : 'Project')
      if (!threadId) return project
      if (isNewThreadId(threadId)) return always(DEFAULT_THREAD_TITLE)
      const title = names.thread(threadId) ?? null
      return title === null ? { label: project.label, isKnown: false } : always(threadDisplayTitle(title))
    }
    case 'topics':
      return named(names.topic(id), 'Channel')
    case 'threads':
      return named(names.thread(id), 'Thread')
    case 'dms':
      return named(names.dm(id), 'Direct message')
    default:
      return always(SECTIONS[section] ?? (segments.join(' / ') || 'Home'))
  }
}
