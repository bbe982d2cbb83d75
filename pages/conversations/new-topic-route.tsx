import { useEffect } from 'react'
import { Navigate } from 'react-router'
import { ROUTES } from '@/core/paths'
import { useLatestShell } from '@/workspace/outlet-context'

/** The new channel is named over the home page. */
export function NewTopicRoute() {
  const shell = useLatestShell()
  useEffect(() => shell().openNewTopic(), [shell])
  return <Navigate replace to={ROUTES.DASHBOARD} />
}
