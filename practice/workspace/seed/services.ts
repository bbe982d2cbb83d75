/** The outside services that a workspace can connect, with what agents can do there. */
import type { NangoCatalogEntry } from '@/core/records'

import type { PersonKey, WorkspaceKey } from './people'

export interface ServiceAction {
  /**
   * Service key and action name joined by a dot, as in github.list_issues. The prefix is needed
   * because linear has a list_issues as well.
   */
  id: string
  name: string
  description: string
  /**
   * In the list below, read stands on actions that look something up, and write on those that
   * send, create or change something.
   */
  permission: 'read' | 'write'
}

/**
 * A catalog entry with two more fields, so a service can be passed wherever a plain catalog entry
 * is expected.
 */
interface Service extends NangoCatalogEntry {
  categories: string[]
  actions: ServiceAction[]
}

/** Services whose mark ships with the pages. */
const MARKS = new Set(['github', 'notion', 'linear', 'hubspot'])

/** A tile with the service's first letter: no logo is loaded from outside. */
const tile = (letter: string, color: string): string =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 40"><rect width="40" height="40" rx="9" fill="${color}"/>` +
      `<text x="20" y="27" text-anchor="middle" font-family="sans-serif" font-size="20" font-weight="600" fill="#fff">${letter}</text></svg>`,
  )}`

/**
 * Expands a short row into a full entry. The key serves as unique_key and provider alike, and
 * categories are split at single spaces: 'knowledge-base productivity' gives two, so a category
 * can't contain a space itself. The colour goes into the letter tile alone and has no effect for a
 * key in MARKS. The tile takes the first character of the name, which therefore must not be empty.
 * Without a last argument auth_mode is OAUTH2.
 */
const service = (
  key: string,
  name: string,
  color: string,
  categories: string,
  actions: Record<string, [permission: ServiceAction['permission'], description: string]>,
  auth_mode = 'OAUTH2',
): Service => ({
  unique_key: key,
  provider: key,
  display_name: name,
  logo: MARKS.has(key) ? `/mcp-logos/${key}.svg` : tile(name[0]!, color),
  categories: categories.split(' '),
  auth_mode,
  connection_config: {},
  actions: Object.entries(actions).map(([action, [permission, description]]) => ({
    id: `${key}.${action}`,
    name: action,
    description,
    permission,
  })),
})

/**
 * The property names of each actions object become action names, in the order written here.
 * Renaming one changes its id too, so anything that stores or compares such ids has to follow.
 */
export const services: readonly Service[] = [
  service('google-mail', 'Google Mail', '#c5221f', 'productivity', {
    search_messages: ['read', 'Finds messages by sender, words and time.'],
    read_message: ['read', 'Reads one message with its attachments.'],
    send_message: ['write', 'Sends a message from the connected address.'],
  }),
  service('google-calendar', 'Google Calendar', '#1a73e8', 'productivity', {
    list_events: ['read', 'Lists the events of a day or a week.'],
    create_event: ['write', 'Puts an event into the calendar and invites people.'],
  }),
  service('github', 'GitHub', '#24292f', 'ticketing', {
    list_issues: ['read', 'Lists the issues of a repository.'],
    get_pull_request: ['read', 'Reads a pull request with its comments.'],
    create_issue: ['write', 'Opens an issue.'],
    merge_pull_request: ['write', 'Merges a pull request.'],
  }),
  service('notion', 'Notion', '#37352f', 'knowledge-base productivity', {
    search_pages: ['read', 'Finds pages by their words.'],
    create_page: ['write', 'Adds a page to a space.'],
  }),
  service('linear', 'Linear', '#5e6ad2', 'ticketing', {
    list_issues: ['read', 'Lists issues by team and state.'],
    create_issue: ['write', 'Adds an issue to a team.'],
    update_issue: ['write', 'Changes the state or the owner of an issue.'],
  }),
  service('hubspot', 'HubSpot', '#d9532c', 'crm marketing', {
    list_deals: ['read', 'Lists deals by stage.'],
    create_contact: ['write', 'Adds a contact.'],
  }),
  service('vercel', 'Vercel', '#111111', 'storage', {
    list_deployments: ['read', 'Lists what was published lately.'],
    create_deployment: ['write', 'Publishes a branch.'],
  }),
  service(
    'order-desk',
    'Order Desk',
    '#0b7285',
    'crm',
    {
      list_week: ['read', 'Lists the orders of this week, day by day.'],
      set_orders: ['write', 'Corrects the number of orders of a day.'],
    },
    'API_KEY',
  ),
  service(
    'parcel-desk',
    'Parcel Desk',
    '#2b8a3e',
    'support',
    {
      track_parcel: ['read', 'Tells where a parcel is.'],
      print_label: ['write', 'Makes a label for a return.'],
    },
    'API_KEY',
  ),
  service('twitter-api-keys', 'Twitter / X (API keys)', '#0f1419', 'social', {
    search_posts: ['read', 'Finds posts by their words.'],
    create_post: ['write', 'Writes a post.'],
  }),
]

interface ConnectionSeed {
  workspace: WorkspaceKey
  /**
   * Has to equal the unique_key of an entry in services. It is a plain string, so a misspelt one
   * still compiles.
   */
  provider: string
  label: string
  owner: PersonKey
  /**
   * Colleagues besides the owner; the owner is not repeated here. Left out where the connection is
   * shared with nobody.
   */
  sharedWith?: PersonKey[]
  /** Colleagues who asked for it. */
  askedBy?: PersonKey[]
}

/**
 * Data alone: the connections function that seed.ts calls with the world is another thing of the
 * same name, imported from the integrations. The types check that workspaces and people exist, not
 * that a person belongs to the workspace, so look that up in people.ts before adding a row.
 */
export const connections: readonly ConnectionSeed[] = [
  {
    workspace: 'northwind',
    provider: 'github',
    label: 'Northwind on GitHub',
    owner: 'yara',
    sharedWith: ['jonas', 'teo'],
  },
  { workspace: 'northwind', provider: 'vercel', label: 'Preview server', owner: 'yara', askedBy: ['jonas'] },
  {
    workspace: 'northwind',
    provider: 'google-mail',
    label: 'hello@northwind.example',
    owner: 'mina',
    sharedWith: ['yara'],
  },
  {
    workspace: 'northwind',
    provider: 'order-desk',
    label: 'Web shop',
    owner: 'yara',
    sharedWith: ['jonas', 'mina'],
  },
  { workspace: 'northwind', provider: 'hubspot', label: 'Customers', owner: 'mina' },
  {
    workspace: 'harbor',
    provider: 'google-calendar',
    label: 'Deliveries',
    owner: 'ravi',
    sharedWith: ['yara'],
  },
]
