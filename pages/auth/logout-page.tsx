import { useEffect, useRef } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { useDocumentTitle, withTitleSuffix } from '@/core/page-meta'
import { ROUTES } from '@/core/paths'
import { BusyNote } from './busy-note'

/** Signs the active account out. Another account that is signed in takes its place. */
export function LogoutPage() {
  const { logout } = useAuth()
  const navigate = useNavigate()
  const isStarted = useRef(false)
  useDocumentTitle(withTitleSuffix('Signing out'))

  useEffect(() => {
    // Once for each visit: the next account must stay signed in.
    if (isStarted.current) return
    isStarted.current = true
    const signOut = async () => {
      const isNoneLeft = await logout().catch((error: unknown) => {
        console.error('Logout failed:', error)
        return true
      })
      await navigate(isNoneLeft ? ROUTES.LOGIN : ROUTES.DASHBOARD, { replace: true })
    }
    void signOut()
  }, [logout, navigate])

  return <BusyNote title="Signing you out...">Please wait while we complete your sign out.</BusyNote>
}
