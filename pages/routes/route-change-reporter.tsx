import { useEffect } from 'react'
import { matchPath, useLocation } from 'react-router'
import { trackAnalyticsPage } from '@/core/analytics'
import { ROUTES } from '@/core/paths'

/** These paths hold a token that gives access to whoever has it. */
const SECRET_PATHS = [ROUTES.JAM_LINK, ROUTES.SHARED_CANVAS, ROUTES.SLACK_LINK]

/** The path as it may leave the application. */
export const reportedPath = (path: string): string =>
  SECRET_PATHS.find((pattern) => matchPath({ path: pattern, end: false }, path)) ?? path

export function RouteChangeReporter() {
  const { pathname } = useLocation()
  useEffect(() => trackAnalyticsPage(reportedPath(pathname)), [pathname])
  return null
}
