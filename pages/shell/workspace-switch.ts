import { useLayoutEffect } from 'react'
import { useNavigate } from 'react-router'
import { onWorkspaceSwitch } from '@/core/accounts/switching'
import { ROUTES } from '@/core/paths'
import { useLatest } from '@/core/use-latest'

/** Leaves the page before its workspace goes, so that it never asks another one for its things. */
export function useHomeOnWorkspaceSwitch(): void {
  const navigate = useLatest(useNavigate())
  useLayoutEffect(
    () => onWorkspaceSwitch(() => void navigate()(ROUTES.DASHBOARD, { replace: true })),
    [navigate],
  )
}
