/** What a deployment of the application decides, and how the environment overrides it. */
import type { Host } from './host'
import { DEV_SERVER } from './renderer-protocol'

export const APP_NAME = 'Orvel'
export const WEBSITE_URL = 'https://orvel.example'
export const SUPPORT_URL = 'https://orvel.example/support'
export const DEFAULT_UPDATE_FEED_URL = 'https://downloads.orvel.example/releases/latest'
const DEFAULT_API_BASE = 'http://localhost:3001'
export const DEFAULT_WORKSPACE_RPC_ADDR = 'workspace.orvel.example:443'
export const DEFAULT_MODEL_BASE_URL = 'https://models.orvel.example/v1'
/** Where local agents report their errors; the key in it is a public one. */
export const AGENT_ERROR_REPORT_DSN = 'https://00000000000000000000000000000000@errors.orvel.example/1'
/** Who commits where the pages name nobody. */
export const PRODUCT_GIT_AUTHOR_NAME = APP_NAME
export const PRODUCT_GIT_AUTHOR_EMAIL = 'noreply@orvel.example'
/** Where the in-app browser searches the web; the address goes up to the text to search for. */
export const WEB_SEARCH = { name: 'Google', url: 'https://www.google.com/search?q=' }
/** The start page that earlier versions gave every browser profile. */
export const LEGACY_DEFAULT_HOME_URL = 'https://www.google.com/'

export const ownershipNotice = (year: number): string => `© ${year} ${APP_NAME}`

/** The backend's base address; empty when the configured one is unusable. */
export function getApiBaseUrl({ isDev, env }: Pick<Host, 'isDev' | 'env'>): string {
  if (isDev) return DEV_SERVER
  return normalizeApiBaseUrl(env.ORVEL_API_BASE || env.VITE_ORVEL_API_HOST || DEFAULT_API_BASE)
}

/** The pages may name the backend by a path of their own origin; the host has no such origin. */
function normalizeApiBaseUrl(text: string): string {
  const base = text.trim().replace(/\/$/, '')
  return base.startsWith('/') ? '' : base.replace(/\/api\/?$/, '')
}

/** The one release of the computer-use driver that this version works with. */
export const CUA_DRIVER_VERSION = '0.28.1'
const CUA_DRIVER_TAG = `cua-driver-rs-v${CUA_DRIVER_VERSION}`

/** Where the driver's release lies: its archives and the list of their checksums. */
export const cuaReleaseBase = ({ ORVEL_CUA_RELEASE_BASE }: Host['env']): string =>
  (ORVEL_CUA_RELEASE_BASE || `https://downloads.orvel.example/cua-driver/${CUA_DRIVER_TAG}`).replace(
    /\/+$/,
    '',
  )

/** The driver's library: a package, or a file by its full path. */
export const cuaSdkModule = ({ ORVEL_CUA_SDK }: Host['env']): string => ORVEL_CUA_SDK || 'cua-driver-sdk'

/** The workspace's own Chrome extension, as published and as tested. */
export const ORVEL_EXTENSION_IDS = ['kdmfhpbjnocgilaepkmdnfhbjgcolaie', 'gbnkplejcohdmfaigpnebkoclhjdamfi']

/** Where the servers for local agents begin to look for a free port: the browser tools here, computer use one above. */
export const toolServerPort = ({ ORVEL_TOOL_SERVER_PORT }: Host['env']): number =>
  Number(ORVEL_TOOL_SERVER_PORT) || 18792
