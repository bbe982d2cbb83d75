/** What the menus of the composer offer for the text that is being typed. */
import {
  AGENT_MENTION_TOKEN,
  type BroadcastScope,
  broadcastMentionToken,
  BUILD_CANVAS_MENTION_TOKEN,
  CHANNEL_TRIGGER_PATTERN,
  channelMentionToken,
  CHROME_MENTION_TOKEN,
  connectionMentionToken,
  fileMentionToken,
  groupMentionToken,
  skillMentionToken,
  userMentionToken,
} from '@/core/markup/mentions'
import type { ProjectFileNode } from '@/core/endpoints/project-files'
import type { IntegrationConnection, OrgGroup, OrgUser, Topic, WorkspaceSkill } from '@/core/records'
import { formatSkillName } from '@/core/skill-paths'
import { listOrgGroups, orgUsersInGroup } from '@/ui/members'

// Triggers

/** A name that is being typed, from its first sign to the caret. */
export interface MenuTrigger {
  trigger: '@' | '#' | '/'
  /**
   * Empty right after the sign; after "/" it can hold further slashes.
   */
  query: string
  /**
   * Added by the caller, as findTrigger sees only a string.
   */
  textNode: Text
  /** Of the sign in its text. */
  atOffset: number
}

/** Nothing has to stand before the "@". */
const MENTION_TRIGGER_PATTERN = /@([^\s@<>]*)$/
/**
 * The sign needs the start of the text or white space before it, so "see/x" finds nothing. Slashes
 * inside the query must stand between other characters: "/team/de" matches, "/team/" and
 * "/team//x" don't.
 */
const SLASH_TRIGGER_PATTERN = /(?:^|\s)\/((?:[^\s/<>]+(?:\/[^\s/<>]+)*)?)$/

const PATTERNS = { '/': SLASH_TRIGGER_PATTERN, '@': MENTION_TRIGGER_PATTERN, '#': CHANNEL_TRIGGER_PATTERN }

/** `text` ends at the caret. */
export function findTrigger(text: string, enableSkills: boolean): Omit<MenuTrigger, 'textNode'> | null {
  // The first pattern that matches wins. "/a@b" is a "/" query with skills enabled, and an "@"
  // query for "b" without them.
  for (const trigger of ['/', '@', '#'] as const) {
    if (trigger === '/' && !enableSkills) continue
    const query = PATTERNS[trigger].exec(text)?.[1]
    // An empty query is a match too, hence the comparison with undefined. Counting back from the
    // end leaves out the space that the slash pattern may have taken: "see /team/de" gives 12 - 7
    // - 1 = 4.
    if (query !== undefined) return { trigger, query, atOffset: text.length - query.length - 1 }
  }
  return null
}

// People, channels, files and the like

export interface ProjectPath {
  /**
   * Without a slash at the end, for folders too; mentionMenuItems adds that one to the markup.
   */
  path: string
  isFolder: boolean
}

/** With the markup that a choice puts into the message. */
export type MentionMenuItem = { markup: string } & (
  | { kind: 'orvel' | 'chrome' | 'build_canvas' }
  | { kind: 'broadcast'; scope: BroadcastScope }
  | { kind: 'channel'; title: string }
  | { kind: 'group'; group: OrgGroup; memberCount: number }
  | { kind: 'connection'; connection: IntegrationConnection }
  | { kind: 'user'; user: OrgUser }
  | ({ kind: 'file' } & ProjectPath)
)

/** What only some places offer. */
export interface SpecialMentions {
  /**
   * Whatever is left out here is not offered.
   */
  broadcasts?: readonly BroadcastScope[] | undefined
  groups?: boolean | undefined
  chrome?: boolean | undefined
  canvas?: boolean | undefined
}

interface MentionSources {
  orgUsers: readonly OrgUser[]
  /**
   * Read for "#" only; the other sources serve "@".
   */
  channels: readonly Pick<Topic, 'id' | 'title'>[]
  connections: readonly IntegrationConnection[]
  files: readonly ProjectPath[]
}

/**
 * Holds for each kind by itself, not for the menu as a whole. Channels and broadcasts are not cut.
 */
const MOST_OF_A_KIND = 6

/** The first entries of which one text contains the query. */
function firstMatches<Entry>(
  entries: readonly Entry[],
  query: string,
  textsOf: (entry: Entry) => readonly (string | null | undefined)[],
  limit = MOST_OF_A_KIND,
): Entry[] {
  // The query must already be in lower case, since only the texts are lowered here. An empty query
  // finds each entry that has at least one text, even an empty one; an entry whose texts are all
  // null or undefined is passed over.
  const found: Entry[] = []
  for (const entry of entries) {
    if (found.length === limit) break
    if (textsOf(entry).some((text) => text?.toLowerCase().includes(query))) found.push(entry)
  }
  return found
}

export function mentionMenuItems(
  trigger: '@' | '#',
  typed: string,
  sources: MentionSources,
  special: SpecialMentions = {},
): MentionMenuItem[] {
  const query = typed.toLowerCase()
  if (trigger === '#') {
    // The "#" menu ends here and lists every matching channel in the order of the sources.
    return firstMatches(sources.channels, query, ({ title }) => [title], Infinity).map(({ id, title }) => ({
      kind: 'channel',
      title,
      markup: channelMentionToken(id),
    }))
  }
  const { orgUsers } = sources
  const groups = special.groups ? listOrgGroups(orgUsers) : []
  const items: MentionMenuItem[] = []
  // The fixed words are searched for the query, not the other way round: "rve" finds "orvel", but
  // "orvel x" doesn't. The canvas entry goes by "canvas", so "build" doesn't find it.
  if ('orvel'.includes(query)) items.push({ kind: 'orvel', markup: AGENT_MENTION_TOKEN })
  if (special.chrome && 'chrome'.includes(query)) items.push({ kind: 'chrome', markup: CHROME_MENTION_TOKEN })
  if (special.canvas && 'canvas'.includes(query))
    items.push({ kind: 'build_canvas', markup: BUILD_CANVAS_MENTION_TOKEN })
  // The order of these lists is the order of the menu; matches are not ranked across kinds.
  return items.concat(
    (special.broadcasts ?? [])
      .filter((scope) => scope.includes(query))
      .map((scope) => ({ kind: 'broadcast', scope, markup: broadcastMentionToken(scope) })),
    firstMatches(groups, query, ({ name }) => [name]).map((group) => ({
      kind: 'group',
      group,
      memberCount: orgUsersInGroup(orgUsers, group.id).length,
      markup: groupMentionToken(group.id),
    })),
    firstMatches(
      sources.connections.filter(({ is_active }) => is_active),
      query,
      ({ label, provider, connection_id }) => [label?.trim(), provider, connection_id],
    ).map((connection) => ({
      kind: 'connection',
      connection,
      markup: connectionMentionToken(connection.provider, connection.connection_id),
    })),
    firstMatches(orgUsers, query, ({ name, email }) => [name, email]).map((user) => ({
      kind: 'user',
      user,
      markup: userMentionToken(user.id),
    })),
    firstMatches(sources.files, query, ({ path }) => [path]).map((file) => ({
      kind: 'file',
      ...file,
      markup: fileMentionToken(file.isFolder ? `${file.path}/` : file.path),
    })),
  )
}

/** Folders stand before what is in them. */
export const flattenProjectFileTree = (tree: readonly ProjectFileNode[], base = ''): ProjectPath[] =>
  tree.flatMap(({ name, type, children }) => {
    // The base is empty or ends with a slash: "src" hands "src/" down, which makes "src/chrome.ts"
    // of its child.
    const path = base + name
    const isFolder = type === 'folder'
    return [{ path, isFolder }, ...(children ? flattenProjectFileTree(children, `${path}/`) : [])]
  })

// Skills

export type SkillMenuEntry =
  | { kind: 'skill'; skill: WorkspaceSkill; markup: string }
  | { kind: 'add-skill'; markup: null }

const MOST_SKILLS = 8

function filterSkillSuggestions(
  skills: readonly WorkspaceSkill[],
  typed: string,
  limit = MOST_SKILLS,
): WorkspaceSkill[] {
  // Sorting a copy leaves the caller's list alone. It has to come before the cut, so that the
  // limit keeps the first names in the alphabet.
  const sorted = skills.toSorted((a, b) => a.name.localeCompare(b.name))
  return firstMatches(
    sorted,
    typed.trim().toLowerCase(),
    ({ slug, name, description, category }) => [slug, name, formatSkillName(name), description, category],
    limit,
  )
}

/**
 * The last entry stands there whatever the query is, so the list is never empty. Its markup is
 * null: a caller has to tell it from a skill before inserting anything.
 */
export const skillMenuEntries = (skills: readonly WorkspaceSkill[], query: string): SkillMenuEntry[] => [
  ...filterSkillSuggestions(skills, query).map((skill): SkillMenuEntry => ({
    kind: 'skill',
    skill,
    markup: skillMentionToken(skill.slug),
  })),
  { kind: 'add-skill', markup: null },
]
