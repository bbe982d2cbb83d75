/** What a deployment of the application decides, and how the environment overrides it. */
import type { Host } from './host'

export const WEBSITE_URL = 'https://orvel.example'
export const SUPPORT_URL = 'https://orvel.example/support'
export const DEFAULT_UPDATE_FEED_URL = 'https://downloads.orvel.example/releases/latest'
const DEFAULT_API_BASE = 'http://localhost:3001'

export const ownershipNotice = (year: number): string => `© ${year} Orvel`

/** The backend's base address; empty when the configured one is unusable. */
export function getApiBaseUrl({ isDev, env }: Pick<Host, 'isDev' | 'env'>): string {
  if (isDev) return 'http://localhost:3001'
  return normalizeApiBaseUrl(env.ORVEL_API_BASE || env.VITE_ORVEL_API_HOST || DEFAULT_API_BASE)
}

/** The pages may name the backend by a path of their own origin; the host has no such origin. */
function normalizeApiBaseUrl(text: string): string {
  const base = text.trim().replace(/\/$/, '')
  return base.startsWith('/') ? '' : base.replace(/\/api\/?$/, '')
}
