/** Small elements that stand on former and shortcut paths. */
import { Navigate, useLocation, useParams } from 'react-router'
import { canvasPath, ROUTES } from '@/core/paths'

/**
 * Serves the former list as well as a former single canvas: without an id it leads to the list.
 */
export function LegacyCanvasRedirect() {
  const { canvasId } = useParams()
  return <Navigate replace to={canvasId ? canvasPath(canvasId) : ROUTES.CANVASES} />
}

/**
 * Carries the query along: /secrets?tab=a keeps its ?tab=a.
 */
export const SecretsRedirect = () => <Navigate replace to={ROUTES.SECRETS + useLocation().search} />

export function LegacySettingsTabRedirect() {
  const { tab = 'account' } = useParams()
  return <Navigate replace to={`${ROUTES.SETTINGS}/${tab === 'workspace' ? 'workspace-details' : tab}`} />
}
