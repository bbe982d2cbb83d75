/** The servers of the catalogue whose forms are their own. */
import type { McpCatalogEntry, McpCatalogSetup, McpSetupField } from './mcp-catalog'
import { HTTPS_URL_PATTERN } from './mcp/mcp-config'

/**
 * Stands where a server's address isn't known for certain. The name can't be registered by anybody, so no key ever
 * goes to a guessed host.
 */
export const unknownAddress = (id: string): string => `https://${id.replaceAll('_', '-')}.invalid/mcp`

/**
 * The headers `apiKey` uses unless told otherwise. "{key}" is the field that `apiKey` adds itself,
 * and it is filled with a reference to the secret: for Intercom the header ends up as "Bearer
 * ${INTERCOM_ACCESS_TOKEN}", never as the token.
 */
const BEARER = { Authorization: 'Bearer {key}' }

/**
 * What differs between the setups that ask for one key plus something that tells the address.
 * `fields` and `url` belong together: each "{name}" in the address has to be the key of one of the
 * fields, as "{region}" is for `REGION`.
 */
interface KeyOptions {
  /**
   * Caption of the key's input. It also turns up in messages such as "Choose a secret for Access
   * token.", so it should read well in the middle of a sentence.
   */
  label?: string
  /**
   * Takes the place of `BEARER` as a whole; the two aren't merged. A setup that wants the bearer
   * token and a header of its own has to spread `BEARER` into its own, as `dbt` does, or the key
   * is never sent.
   */
  headers?: Readonly<Record<string, string>>
  /** What stands before the key in the form. */
  fields: readonly McpSetupField[]
  /** A template: they say what the address is. */
  url: string
}

/**
 * Builds a form that ends with one secret. The secret is added after the given fields under the
 * fixed key `key`, so no given field may use that key, and any headers passed in have to name
 * "{key}" to send it. `secretName` is only the proposal for the workspace secret; people may pick
 * or name another. Without a `consoleUrl` the property is left out, and the form shows no link.
 */
const apiKey = (
  help: string,
  consoleUrl: string | undefined,
  secretName: string,
  { label = 'API key', headers = BEARER, fields, url }: KeyOptions,
): McpCatalogSetup => ({
  kind: 'fields',
  help,
  ...(consoleUrl && { consoleUrl }),
  fields: [...fields, { key: 'key', label, type: 'secret', secretName }],
  url,
  headers,
})

const urlField = (label: string, placeholder: string): McpSetupField => ({
  key: 'url',
  label,
  type: 'text',
  placeholder,
  pattern: HTTPS_URL_PATTERN,
})

const REGION: McpSetupField = {
  key: 'region',
  label: 'Region',
  type: 'select',
  options: [
    { label: 'US', value: '' },
    { label: 'EU', value: 'eu.' },
  ],
}

/** The value is the host, which people know from their address bar. */
const hosts = (named: Readonly<Record<string, string>>) =>
  Object.entries(named).map(([name, host]) => ({ label: `${name} (${host})`, value: host }))

/**
 * Looked up by the id of the row, and only for rows whose line in the table isn't `open`, `key`,
 * `npx` or `uvx`. `entryOf` spreads the result last, so a `url` given here replaces the row's own,
 * and one left out, as for `pandadoc`, keeps it. An empty `url` means that only the setup tells
 * the address; such a row is never matched by address. Where both are given, the outer one is what
 * the first choice yields: an Intercom server in the EU has another address and is recognised by
 * its name.
 */
export const SETUPS: Readonly<
  Record<string, Partial<Pick<McpCatalogEntry, 'url'>> & { setup: McpCatalogSetup }>
> = {
  zoho: {
    url: '',
    setup: {
      kind: 'url',
      help: 'Create a server in the Zoho MCP console and choose its tools. Copy its address and paste it here.',
      consoleUrl: 'https://mcp.zoho.com',
      placeholder: 'https://your-server.zohomcp.com/mcp/message',
    },
  },
  intercom: {
    url: 'https://mcp.intercom.com/mcp',
    setup: apiKey(
      'Create an app in the developer hub. Copy its access token and paste it here.',
      'https://app.intercom.com/a/apps/_/developer-hub',
      'INTERCOM_ACCESS_TOKEN',
      { label: 'Access token', fields: [REGION], url: 'https://mcp.{region}intercom.com/mcp' },
    ),
  },
  n8n: {
    url: '',
    setup: apiKey(
      'Turn on MCP access in the settings of your n8n instance. Copy the server URL and the access token.',
      undefined,
      'N8N_MCP_TOKEN',
      {
        label: 'MCP access token',
        fields: [urlField('Server URL', 'https://your-instance.app.n8n.cloud/mcp-server/http')],
        url: '{url}',
      },
    ),
  },
  pandadoc: {
    setup: {
      kind: 'fields',
      help: 'Choose where your PandaDoc account lives. You sign in next.',
      fields: [
        {
          key: 'tld',
          label: 'Region',
          type: 'select',
          options: [
            { label: 'Global (pandadoc.com)', value: 'com' },
            { label: 'EU (pandadoc.eu)', value: 'eu' },
          ],
        },
      ],
      url: 'https://mcp.pandadoc.{tld}/mcp',
      oauth: true,
    },
  },
  coupler: {
    url: '',
    setup: apiKey(
      'Open the AI integrations in Coupler.io. Copy the server URL and the access token.',
      'https://app.coupler.io',
      'COUPLER_ACCESS_TOKEN',
      {
        label: 'Access token',
        fields: [urlField('Server URL', 'https://mcp.coupler.io/mcp')],
        url: '{url}',
      },
    ),
  },
  pendo: {
    url: 'https://app.pendo.io/mcp/v0/shttp',
    setup: {
      kind: 'fields',
      help: 'Choose the data center of your Pendo account. You sign in next.',
      fields: [
        {
          key: 'host',
          label: 'Data center',
          type: 'select',
          options: hosts({ US: 'app.pendo.io', US1: 'us1.app.pendo.io' }),
        },
      ],
      url: 'https://{host}/mcp/v0/shttp',
      oauth: true,
    },
  },
  snowflake: {
    url: '',
    setup: apiKey(
      'Create an MCP server in Snowflake and copy its URL. Create a programmatic access token for your user.',
      'https://app.snowflake.com',
      'SNOWFLAKE_PAT',
      {
        label: 'Programmatic access token',
        fields: [
          urlField(
            'MCP server URL',
            'https://account.snowflakecomputing.com/api/v2/databases/DB/schemas/SCHEMA/mcp-servers/NAME',
          ),
        ],
        url: '{url}',
      },
    ),
  },
  databricks: {
    url: '',
    setup: apiKey(
      'Copy the URL of an MCP server in your workspace. Create a personal access token under Settings, Developer.',
      undefined,
      'DATABRICKS_TOKEN',
      {
        label: 'Personal access token',
        fields: [
          urlField(
            'MCP server URL',
            'https://workspace.cloud.databricks.com/api/2.0/mcp/functions/main/default',
          ),
        ],
        url: '{url}',
      },
    ),
  },
  dbt: {
    url: '',
    setup: apiKey(
      'Find the host and the environment in the address bar of dbt. Create a service token in the account settings.',
      undefined,
      'DBT_TOKEN',
      {
        label: 'Access token',
        fields: [
          {
            key: 'host',
            label: 'dbt host',
            type: 'text',
            placeholder: 'ab123.us1.dbt.com',
            pattern: /^[a-z\d.-]+\.[a-z]{2,}$/i,
          },
          {
            key: 'env',
            label: 'Production environment ID',
            type: 'text',
            placeholder: '12345',
            pattern: /^\d{1,32}$/,
          },
        ],
        url: 'https://{host}/api/ai/v1/mcp/',
        headers: { ...BEARER, 'x-dbt-prod-environment-id': '{env}' },
      },
    ),
  },
  elastic: {
    url: '',
    setup: apiKey(
      'Copy the address of your Kibana. Create an API key in its stack management.',
      undefined,
      'ELASTIC_API_KEY',
      {
        fields: [urlField('Kibana URL', 'https://deployment.kb.us-east-1.aws.elastic.cloud')],
        url: '{url}/api/agent_builder/mcp',
        headers: { Authorization: 'ApiKey {key}' },
      },
    ),
  },
  datadog: {
    url: 'https://mcp.datadoghq.com/api/unstable/mcp-server/mcp',
    setup: {
      kind: 'fields',
      help: 'Choose the site of your Datadog account. You sign in next.',
      fields: [
        {
          key: 'site',
          label: 'Site',
          type: 'select',
          options: hosts({
            US1: 'datadoghq.com',
            US3: 'us3.datadoghq.com',
            US5: 'us5.datadoghq.com',
            EU: 'datadoghq.eu',
            AP1: 'ap1.datadoghq.com',
          }),
        },
      ],
      url: 'https://mcp.{site}/api/unstable/mcp-server/mcp',
      oauth: true,
    },
  },
  newrelic: {
    url: 'https://mcp.newrelic.com/mcp/',
    setup: apiKey(
      'Create a user key under API keys. Paste it here.',
      'https://one.newrelic.com/api-keys',
      'NEW_RELIC_API_KEY',
      {
        label: 'User API key',
        fields: [REGION],
        url: 'https://mcp.{region}newrelic.com/mcp/',
        headers: { 'api-key': '{key}' },
      },
    ),
  },
  pagerduty: {
    url: 'https://mcp.pagerduty.com/mcp',
    setup: apiKey(
      'Create a user token in PagerDuty under My Profile, User Settings. Paste it here.',
      undefined,
      'PAGERDUTY_API_TOKEN',
      {
        label: 'User API token',
        fields: [REGION],
        url: 'https://mcp.{region}pagerduty.com/mcp',
        headers: { Authorization: 'Token token={key}' },
      },
    ),
  },
  shopify_storefront: {
    url: '',
    setup: {
      kind: 'fields',
      help: 'Enter the domain of the shop. No key is needed.',
      fields: [
        { key: 'store_domain', label: 'Store domain', type: 'text', placeholder: 'shop.myshopify.com' },
      ],
      url: 'https://{store_domain}/api/mcp',
    },
  },
}
