/** The tool servers of outside services that a workspace can connect with a few clicks. */
export interface McpCatalogEntry {
  /** Also the name of the first server that is set up from the row, and a part of the names of its tools. */
  id: string
  name: string
  /** The address of a picture; empty without one. */
  logo: string
  /** Where the server answers; empty where the user has to say it. */
  url: string
  /** "none" where nobody signs in. */
  auth?: 'none'
  /** What the user has to supply first. */
  setup?: { kind: 'url' | 'fields' | 'stdio'; help: string }
}

const row = (id: string, name: string): McpCatalogEntry => ({ id, name, logo: '', url: '' })

export const mcpCatalog: readonly McpCatalogEntry[] = [
  row('linear', 'Linear'),
  row('asana', 'Asana'),
  row('trello', 'Trello'),
  row('airtable', 'Airtable'),
  row('intercom', 'Intercom'),
  row('zendesk', 'Zendesk'),
  row('posthog', 'PostHog'),
  row('wordpress', 'WordPress'),
  row('shopify', 'Shopify'),
  row('gitlab', 'GitLab'),
  row('netlify', 'Netlify'),
  row('grafana', 'Grafana'),
  row('datadog', 'Datadog'),
  row('bitbucket', 'Bitbucket'),
  row('confluence', 'Confluence'),
  row('figma', 'Figma'),
  row('github', 'GitHub'),
  row('hubspot', 'HubSpot'),
  row('notion', 'Notion'),
  row('sentry', 'Sentry'),
  row('stripe', 'Stripe'),
  row('supabase', 'Supabase'),
  row('wordpress_remote', 'WordPress Remote'),
]

export const findMcpServer = (id: string | null | undefined): McpCatalogEntry | undefined =>
  mcpCatalog.find((entry) => entry.id === id)
