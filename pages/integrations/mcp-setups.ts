/** The servers of the catalogue whose forms are their own. */
import type { McpCatalogEntry, McpCatalogSetup, McpSetupField } from './mcp-catalog'
import { HTTPS_URL_PATTERN } from './mcp/mcp-config'

/**
 * Stands where a server's address isn't known for certain. The name can't be registered by anybody, so no key ever
 * goes to a guessed host.
 */
export const unknownAddress = (id: string): string => `https://${id.replaceAll('_', '-')}.invalid/mcp`

const secret = (label: string, secretName: string): McpSetupField => ({
  key: 'key',
  label,
  type: 'secret',
  secretName,
})

const BEARER = { Authorization: 'Bearer {key}' }

interface KeyOptions {
  label?: string
  headers?: Readonly<Record<string, string>>
  /** What stands before the key in the form. */
  fields?: readonly McpSetupField[]
  /** A template, where the fields say what the address is. */
  url?: string
}

const apiKey = (
  help: string,
  consoleUrl: string | undefined,
  secretName: string,
  { label = 'API key', headers = BEARER, fields = [], url }: KeyOptions = {},
): McpCatalogSetup => ({
  kind: 'fields',
  help,
  ...(consoleUrl && { consoleUrl }),
  fields: [...fields, secret(label, secretName)],
  ...(url && { url }),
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

export const SETUPS: Readonly<
  Record<string, Partial<Pick<McpCatalogEntry, 'url'>> & { setup: McpCatalogSetup }>
> = {
  instantly: {
    setup: apiKey(
      'Create an API key under Settings, Integrations. Paste it here.',
      'https://app.instantly.ai/app/settings/integrations',
      'INSTANTLY_API_KEY',
    ),
  },
  zoho: {
    url: '',
    setup: {
      kind: 'url',
      help: 'Create a server in the Zoho MCP console and choose its tools. Copy its address and paste it here.',
      consoleUrl: 'https://mcp.zoho.com',
      placeholder: 'https://your-server.zohomcp.com/mcp/message',
    },
  },
  brevo: {
    url: 'https://mcp.brevo.com/v1/brevo/mcp',
    setup: apiKey(
      'Create an MCP key under SMTP & API. Paste it here.',
      'https://app.brevo.com/settings/keys/api',
      'BREVO_API_KEY',
    ),
  },
  buffer: {
    setup: apiKey(
      'Create an API key in your Buffer settings. Paste it here.',
      'https://publish.buffer.com/settings/api',
      'BUFFER_API_KEY',
    ),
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
  googlemaps: {
    url: 'https://mapstools.googleapis.com/mcp',
    setup: apiKey(
      'Create an API key in the Google Cloud console and let it use the Maps tools. Paste it here.',
      'https://console.cloud.google.com/google/maps-apis/credentials',
      'GOOGLE_MAPS_API_KEY',
      { headers: { 'X-Goog-Api-Key': '{key}' } },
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
  alpha_vantage: {
    url: 'https://mcp.alphavantage.co/mcp',
    setup: apiKey(
      'Claim a free API key at Alpha Vantage. Paste it here.',
      'https://www.alphavantage.co/support/#api-key',
      'ALPHA_VANTAGE_API_KEY',
    ),
  },
  appsflyer: {
    setup: apiKey(
      'Create an MCP token in the security center of AppsFlyer. Paste it here.',
      'https://hq1.appsflyer.com/security-center/api-token',
      'APPSFLYER_MCP_TOKEN',
      { label: 'MCP token' },
    ),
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
  medusa: {
    setup: apiKey(
      'Create an access key in Medusa Cloud. Paste it here.',
      'https://cloud.medusajs.com',
      'MEDUSA_ACCESS_KEY',
      { label: 'Access key' },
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
  render: {
    url: 'https://mcp.render.com/mcp',
    setup: apiKey(
      'Create an API key in your account settings. Paste it here.',
      'https://dashboard.render.com/settings#api-keys',
      'RENDER_API_KEY',
    ),
  },
  digitalocean: {
    url: 'https://apps.mcp.digitalocean.com/mcp',
    setup: apiKey(
      'Create a personal access token in the control panel. Paste it here.',
      'https://cloud.digitalocean.com/account/api/tokens',
      'DIGITALOCEAN_API_TOKEN',
      { label: 'API token' },
    ),
  },
  apify: {
    url: 'https://mcp.apify.com',
    setup: apiKey(
      'Copy your API token from the Apify console. Paste it here.',
      'https://console.apify.com/settings/integrations',
      'APIFY_TOKEN',
      { label: 'API token' },
    ),
  },
  firecrawl: {
    url: 'https://mcp.firecrawl.dev/v2/mcp',
    setup: apiKey(
      'Copy your API key from the Firecrawl dashboard. Paste it here.',
      'https://www.firecrawl.dev/app/api-keys',
      'FIRECRAWL_API_KEY',
    ),
  },
  tavily: {
    url: 'https://mcp.tavily.com/mcp',
    setup: apiKey(
      'Copy your API key from the Tavily dashboard. Paste it here.',
      'https://app.tavily.com',
      'TAVILY_API_KEY',
    ),
  },
  context7: {
    url: 'https://mcp.context7.com/mcp',
    setup: apiKey(
      'Create an API key in the Context7 dashboard. Paste it here.',
      'https://context7.com/dashboard',
      'CONTEXT7_API_KEY',
      { headers: { CONTEXT7_API_KEY: '{key}' } },
    ),
  },
  vapi: {
    url: 'https://mcp.vapi.ai/mcp',
    setup: apiKey(
      'Copy a private key from the Vapi dashboard. Paste it here.',
      'https://dashboard.vapi.ai/org/api-keys',
      'VAPI_API_KEY',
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
