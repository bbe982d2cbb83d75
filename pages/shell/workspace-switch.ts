import { useLayoutEffect } from 'react'
import { useNavigate } from 'react-router'
import { onWorkspaceSwitch } from '@/core/accounts/switching'
import { ROUTES } from '@/core/paths'
import { useLatest } from '@/core/use-latest'

/** Goes home before the workspace changes: the old page would ask the new workspace for its own records. */
export function useHomeOnWorkspaceSwitch(): void {
  const navigate = useLatest(useNavigate())
  useLayoutEffect(
    () => onWorkspaceSwitch(() => void navigate()(ROUTES.DASHBOARD, { replace: true })),
    [navigate],
  )
}
