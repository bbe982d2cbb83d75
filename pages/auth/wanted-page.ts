import { useLocation } from 'react-router'
import { isRecord } from '@/core/json-record'
import { ROUTES } from '@/core/paths'
import { safeNextPath } from './sign-in-links'

/** For the page that comes first: where the user wanted to go. */
export interface WantedPage {
  wanted: string
}

/** What opens once a workspace is chosen. */
export function useWantedPage(): string {
  const state: unknown = useLocation().state
  const wanted = isRecord(state) && typeof state.wanted === 'string' ? state.wanted : null
  return safeNextPath(wanted) ?? ROUTES.DASHBOARD
}
