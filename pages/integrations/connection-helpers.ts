/** Small rules that the screens for connections share. */
import { capitalize, wordsOf } from '@/core/capitalize'
import { groupBy } from '@/core/group-by'
import { lookUp } from '@/core/look-up'
import type { McpServerTools } from '@/core/endpoints/mcp-servers'
import type { ShareRecord } from '@/core/records'
import type { ToolListItem } from './tool-permission-list'

/** How connecting an outside service begins. */
export const chooseConnectMode = ({
  requiresCredentialForm,
  hasConnectionConfig,
  nameTaken,
}: Readonly<Record<'requiresCredentialForm' | 'hasConnectionConfig' | 'nameTaken', boolean>>):
  | 'load-details-then-prompt'
  | 'prompt'
  | 'connect' => {
  // This goes first because the details are needed before anything can be asked. A taken name
  // changes nothing here, as this mode ends in a prompt anyway.
  if (requiresCredentialForm || hasConnectionConfig) return 'load-details-then-prompt'
  return nameTaken ? 'prompt' : 'connect'
}

/**
 * Names are compared without case, blanks or signs: "Git-Hub 2" and "GitHub 2" both become
 * `github2`.
 */
const nameKey = (name: string): string => name.toLowerCase().replaceAll(/[^a-z0-9]/g, '')

/** "GitHub", or "GitHub 2" where there is a "Git-Hub". */
export const uniqueConnectionName = (base: string, taken: readonly string[]): string => {
  const takenKeys = new Set(taken.map(nameKey))
  const key = nameKey(base)
  if (!takenKeys.has(key)) return base
  // Counting starts at 2, since the bare name is the first. With `github` and `github2` taken the
  // result is "GitHub 3"; with `github` and `github3` the gap at 2 is filled. The loop ends
  // because the set is finite.
  let number = 2
  while (takenKeys.has(`${key}${number}`)) number += 1
  return `${base} ${number}`
}

export const isNonBlank = (text: string): boolean => text.trim() !== ''

type Values = Readonly<Record<string, string>>

/**
 * Credentials and parameters that are missing leave no key behind, not even an undefined one. An
 * empty object counts as given and is passed on.
 */
export const connectPopupOptions = (credentials?: Values, params?: Values) => ({
  detectClosedAuthWindow: true,
  ...(credentials && { credentials }),
  ...(params && { params }),
})

/**
 * The error can be anything that was thrown, so it is narrowed step by step: `null` must be ruled
 * out before `in`, which throws on it. A blocked window is a failure, not a cancellation.
 */
export const isConnectCancelled = (error: unknown): boolean =>
  typeof error === 'object' &&
  error !== null &&
  'type' in error &&
  (error.type === 'user_cancelled' || error.type === 'window_closed')

/** An entry of `disabled_action_ids`. */
export const actionToggleEntry = (actionId: string | null | undefined, disabled: boolean): string =>
  `${disabled ? '' : '-'}${actionId?.trim() ?? ''}`

/** An item with another relationship than these stands in none. */
export function groupByRelationship<Item extends { relationship?: string | null }>(items: readonly Item[]) {
  const groups = groupBy(items, ({ relationship }) => relationship)
  // A relationship that nobody has gives an empty list, so callers can go through each group
  // without checking.
  const of = (relationship: string): readonly Item[] => groups.get(relationship) ?? []
  return {
    owned: of('owner'),
    shared: of('shared'),
    sharedViaGroup: of('shared_via_group'),
    admin: of('admin'),
    available: of('none'),
  }
}

/**
 * A blank name counts as none and gives way to the first eight characters of the id. If both are
 * missing, the result is an empty text.
 */
export const shareDisplayName = ({
  subject_name,
  subject_id,
}: Partial<Pick<ShareRecord, 'subject_name' | 'subject_id'>>): string =>
  subject_name?.trim() || (subject_id ?? '').slice(0, 8)

/** From the words of an outside service to the categories of the tool servers. */
const SERVICE_CATEGORY_MAP: Readonly<Record<string, string>> = {
  crm: 'Productivity',
  marketing: 'Other',
  social: 'Communication',
  support: 'Communication',
  ticketing: 'Communication',
  video: 'Communication',
  productivity: 'Productivity',
  'knowledge-base': 'Productivity',
  design: 'Design',
  storage: 'File systems',
  legal: 'Other',
  surveys: 'Productivity',
  accounting: 'Finance',
  payment: 'Finance',
  invoicing: 'Finance',
  'e-commerce': 'Finance',
  erp: 'Finance',
  analytics: 'Analytics & data',
  'dev-tools': 'Developer tools',
  iam: 'Auth & security',
  search: 'Search & web',
  communication: 'Communication',
  hr: 'Productivity',
  ats: 'Productivity',
}

/**
 * Words that the map doesn't know are dropped, and repeated categories are merged in the order of
 * their first appearance. That order matters: `groupCatalogue` files a service under its first
 * category.
 */
export const mapServiceCategories = (words: readonly string[] | null | undefined): string[] => [
  ...new Set((words ?? []).flatMap((word) => lookUp(SERVICE_CATEGORY_MAP, word) ?? [])),
]

/**
 * Also the order in which `groupToolsByAccess` returns its groups; the type below follows from
 * this list.
 */
const ACCESS_KEYS = ['read', 'write', 'other'] as const

export type ToolAccess = (typeof ACCESS_KEYS)[number]

/**
 * A missing or empty access counts as `other`. Any other word outside the three keys matches no
 * group, so its tool is missing from the result.
 */
export const groupToolsByAccess = <Tool extends { access?: string | null | undefined }>(
  tools: readonly Tool[],
): { key: ToolAccess; tools: Tool[] }[] =>
  ACCESS_KEYS.map((key) => ({
    key,
    tools: tools.filter(({ access }) => (access || 'other') === key),
  })).filter((group) => group.tools.length > 0)

/**
 * At least two characters, so the "A" in "Get a record" is lowered while "ID" and "V2" stay as
 * they are.
 */
const isAcronym = (word: string): boolean => /^[A-Z\d]{2,}$/.test(word)

/** "searchHTMLDocs" reads "Search HTML docs". */
export const formatToolName = (name: string | null | undefined): string =>
  wordsOf((name ?? '').replaceAll(/([A-Z]+)([A-Z][a-z])/g, '$1 $2'))
    .map(capitalize)
    .map((word, place) => (place === 0 || isAcronym(word) ? word : word.toLowerCase()))
    .join(' ')

/**
 * The id stays the raw name, whatever is shown. If the server doesn't say whether a tool only
 * reads, `access` is left out, and `groupToolsByAccess` puts the tool under `other` instead of
 * guessing `write`.
 */
export const mcpToolListItem = ({
  name,
  title,
  description,
  read_only,
}: McpServerTools['tools'][number]): ToolListItem => ({
  id: name,
  name: title || formatToolName(name) || 'Untitled tool',
  description,
  ...(typeof read_only === 'boolean' && { access: read_only ? 'read' : 'write' }),
  value: false,
})
