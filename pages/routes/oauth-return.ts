import { ROUTES } from '@/core/paths'

const RETURN_PATHS: string[] = [ROUTES.MCP_OAUTH_CALLBACK, ROUTES.SLACK_CALLBACK]

/**
 * The deep link that hands an OAuth return to the desktop application, when the flow began there and came back
 * to a browser tab; null for every other page.
 */
export const desktopOAuthReturnUrl = (path: string, query: string): string | null =>
  RETURN_PATHS.includes(path) && new URLSearchParams(query).get('state')?.startsWith('desktop.')
    ? `orvel://oauth${path}${query}`
    : null
