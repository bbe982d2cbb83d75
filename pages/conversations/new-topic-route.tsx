import { useEffect } from 'react'
import { Navigate } from 'react-router'
import { ROUTES } from '@/core/paths'
import { useDashboardOutletContext } from '@/workspace/outlet-context'

/** The new channel is named over the home page. */
export function NewTopicRoute() {
  const { openNewTopic } = useDashboardOutletContext()
  useEffect(openNewTopic, [openNewTopic])
  return <Navigate replace to={ROUTES.DASHBOARD} />
}
