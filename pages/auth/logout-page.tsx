import { useEffect, useRef } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { ROUTES } from '@/core/paths'

/** Signs the active account out. Another account that is signed in takes its place. */
export function LogoutPage() {
  const { logout } = useAuth()
  const navigate = useNavigate()
  const started = useRef(false)

  useEffect(() => {
    // Once for each visit: `logout` changes with the account, and the next one must stay signed in.
    if (started.current) return
    started.current = true
    void logout().then((noneLeft) => navigate(noneLeft ? ROUTES.LOGIN : ROUTES.DASHBOARD, { replace: true }))
  }, [logout, navigate])

  return <output className="m-auto p-8">Signing you out</output>
}
