import { useState } from 'react'
import { useLocation } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { isHomeSectionPath, ROUTES } from '@/core/paths'

/** Where "Home" leads: from another section back to what was open there, from within it to the home page. */
export function useHomePath(): string {
  const { pathname, search } = useLocation()
  const { activeWorkspaceId } = useAuth()
  const [left, setLeft] = useState({ path: '', companyId: activeWorkspaceId })
  const path = pathname + search
  if (!isHomeSectionPath(pathname))
    return left.path && left.companyId === activeWorkspaceId ? left.path : ROUTES.DASHBOARD
  if (left.path !== path || left.companyId !== activeWorkspaceId)
    setLeft({ path, companyId: activeWorkspaceId })
  return ROUTES.DASHBOARD
}
