import { useState } from 'react'
import { type Location, type NavigationType, useLocation, useNavigate, useNavigationType } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { isInRouteGroup } from '@/core/paths'
import { useWindowEvent } from '@/core/use-window-event'

export const locationKey = ({ pathname, search, hash }: Location): string => pathname + search + hash

export interface History {
  /** The pages in the order of the visits. */
  stack: readonly string[]
  /** The place of the current one. */
  index: number
}

/** The history after a visit. What the browser's own buttons lead to is looked for among the known pages. */
export function visit({ stack, index }: History, key: string, type: `${NavigationType}`): History {
  if (key === stack[index]) return { stack, index }
  if (type === 'POP') {
    const before = stack.slice(0, index).lastIndexOf(key)
    const known = before >= 0 ? before : stack.indexOf(key, index + 1)
    if (known >= 0) return { stack, index: known }
  }
  // A page that gives way to another, as a redirect does, leaves nothing to go back to.
  const kept = stack.slice(0, type === 'REPLACE' ? index : index + 1)
  const visited = kept.at(-1) === key ? kept : [...kept, key]
  return { stack: visited, index: visited.length - 1 }
}

const pathOfWindow = (): string => /^#(\/[^?#]*)/.exec(location.hash)?.[1] ?? location.pathname

/** Going back and forward among the shell's own pages of one workspace, whatever came before them in this window. */
export function useNavigationHistory() {
  const here = useLocation()
  const type = useNavigationType()
  const navigate = useNavigate()
  const key = locationKey(here)
  const { activeWorkspaceId: companyId } = useAuth()
  const [history, setHistory] = useState<History>({ stack: [key], index: 0 })
  const [shown, setShown] = useState({ key, companyId })
  if (shown.key !== key || shown.companyId !== companyId) {
    setShown({ key, companyId })
    if (shown.companyId !== companyId) setHistory({ stack: [key], index: 0 })
    else if (isInRouteGroup(here.pathname, 'DASHBOARD')) setHistory(visit(history, key, type))
  }

  // The browser's own buttons don't lead out of the shell: the page is back before the other one shows. What the
  // application itself tells the router, as at a sign-out, is no event of the user's.
  useWindowEvent('popstate', (event) => {
    if (event.isTrusted && !isInRouteGroup(pathOfWindow(), 'DASHBOARD')) void navigate(key, { replace: true })
  })

  const { stack, index } = history
  const go = (step: -1 | 1) => {
    const target = stack[index + step]
    if (target === undefined) return
    setHistory({ stack, index: index + step })
    void navigate(target)
  }
  return {
    canGoBack: index > 0,
    canGoForward: index < stack.length - 1,
    goBack: () => go(-1),
    goForward: () => go(1),
  }
}

export type NavigationHistory = ReturnType<typeof useNavigationHistory>
