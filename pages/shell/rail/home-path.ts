import { useState } from 'react'
import { useLocation } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { isHomeSectionPath, ROUTES } from '@/core/paths'

/** Where "Home" leads: from another section back to what was open there, from within it to the home page. */
export function useHomePath(): string {
  const { pathname, search } = useLocation()
  const { activeWorkspaceId } = useAuth()
  const [left, setLeft] = useState({ path: '', workspaceId: activeWorkspaceId })
  const path = pathname + search
  if (!isHomeSectionPath(pathname))
    return left.path && left.workspaceId === activeWorkspaceId ? left.path : ROUTES.DASHBOARD
  if (left.path !== path || left.workspaceId !== activeWorkspaceId)
    setLeft({ path, workspaceId: activeWorkspaceId })
  return ROUTES.DASHBOARD
}
