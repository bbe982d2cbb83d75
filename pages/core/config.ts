import { Context } from 'effect'

declare global {
  interface ImportMetaEnv {
    readonly [name: `VITE_ORVEL_${string}`]: string | undefined
  }
}

const LOCAL_ORIGIN = 'http://localhost:3001'

/** Benchmarks read the modules as they stand, without a build. */
const build: Partial<ImportMetaEnv> = import.meta.env ?? {}
const withoutSlash = (address: string) => address.replace(/\/+$/, '')

/** The settings of a deployment, fixed when the pages are built. An empty one turns off what it serves. */
export const deployment = {
  /** The backend's origin. A development run passes `/api` on from the origin of the pages. */
  apiHost: withoutSlash(build.VITE_ORVEL_API_HOST || LOCAL_ORIGIN),
  /** The origin of the endpoint through which outside tools reach a workspace. */
  mcpHost: withoutSlash(build.VITE_ORVEL_MCP_HOST || LOCAL_ORIGIN),
  /** Where the pages run as a web application: sign-in on the desktop passes through it. */
  webOrigin: withoutSlash(build.VITE_ORVEL_WEB_ORIGIN || LOCAL_ORIGIN),
  /** The domain that the web application shares with its sister sites, for the signed-in marker cookie. */
  webDomain: build.VITE_ORVEL_WEB_DOMAIN ?? '',
  /** The operator's terms and privacy policy; without them the pages' own neutral words. */
  termsUrl: build.VITE_ORVEL_TERMS_URL || '/terms.html',
  privacyUrl: build.VITE_ORVEL_PRIVACY_URL || '/privacy.html',
  /** Shown in empty fields for an address. */
  exampleEmail: build.VITE_ORVEL_EXAMPLE_EMAIL || 'you@company.com',
  /** Where users write for help. */
  supportEmail: build.VITE_ORVEL_SUPPORT_EMAIL || 'support@orvel.example',
  /** The identity provider. Without a client id there is no single sign-on. */
  oidcAuthority: withoutSlash(build.VITE_ORVEL_OIDC_AUTHORITY ?? ''),
  oidcClientId: build.VITE_ORVEL_OIDC_CLIENT_ID ?? '',
  googleIdpId: build.VITE_ORVEL_GOOGLE_IDP_ID ?? '',
  microsoftIdpId: build.VITE_ORVEL_MICROSOFT_IDP_ID ?? '',
  /** The event collector of the operator, with the key that names this application to it. */
  analyticsUrl: build.VITE_ORVEL_ANALYTICS_URL ?? '',
  analyticsKey: build.VITE_ORVEL_ANALYTICS_KEY ?? '',
  /** The script of the advertising-conversion tag and the global function that it defines. */
  conversionTagUrl: build.VITE_ORVEL_CONVERSION_TAG_URL ?? '',
  conversionTagFunction: build.VITE_ORVEL_CONVERSION_TAG_FUNCTION ?? '',
  errorReportsDsn: build.VITE_ORVEL_ERROR_REPORTS_DSN ?? '',
  /** The connect service, where people let outside services in. */
  connectHost: withoutSlash(build.VITE_ORVEL_CONNECT_HOST || `${LOCAL_ORIGIN}/api/connect-service`),
  /** The notification inbox: how this application is known there, and where it is asked and heard. */
  inboxAppId: build.VITE_ORVEL_INBOX_APP_ID ?? '',
  inboxApiUrl: withoutSlash(build.VITE_ORVEL_INBOX_API_URL ?? ''),
  inboxSocketUrl: withoutSlash(build.VITE_ORVEL_INBOX_SOCKET_URL ?? ''),
  /** The documentation site; without one a short guide of the pages' own. */
  docsUrl:
    build.VITE_ORVEL_DOCS_URL || `${withoutSlash(build.VITE_ORVEL_WEB_ORIGIN || LOCAL_ORIGIN)}/guide.html`,
  /** Where the service keeps large files, if not itself: the origins whose PDF files a page may frame. */
  fileOrigins: [build.VITE_ORVEL_API_HOST || LOCAL_ORIGIN, build.VITE_ORVEL_FILE_ORIGINS ?? '']
    .join(' ')
    .split(/\s+/)
    .flatMap((url) => (URL.canParse(url) ? new URL(url).origin : [])),
  /** A service that answers the 64-pixel icon of a site, with "{host}" where the site's name goes. */
  siteIconUrl: build.VITE_ORVEL_SITE_ICON_URL ?? '',
} as const

/** Every request path is appended to it. */
export const API_BASE_URL = `${deployment.apiHost}/api`

/** Shown to people who connect outside tools; no request of the pages goes there. */
export const MCP_BASE_URL = `${deployment.mcpHost}/v1`

export interface ApiConfigValue {
  readonly apiBase: string
  readonly wsBase: string
  /** What happens to an answer that fails its expected shape: reported and used, or refused. */
  readonly decodeMode: 'report' | 'strict'
}

/** The backend as the services of one page runtime see it. */
export const ApiConfig = Context.Reference<ApiConfigValue>('orvel/ApiConfig', {
  defaultValue: () => ({
    apiBase: API_BASE_URL,
    wsBase: API_BASE_URL.replace(/^http/, 'ws'),
    decodeMode: 'report',
  }),
})
