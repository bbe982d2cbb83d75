import { useCallback, useEffect, useRef } from 'react'
import { useLocation } from 'react-router'
import { shownPage } from './accounts/navigate-to'

/**
 * For what takes a while and then opens a page. Asked when it begins, it answers a question for its end: whether the
 * user still waits for it, on the same page and before the same component. Whoever has gone on stays there.
 */
export function useStillHere(): () => () => boolean {
  const { pathname } = useLocation()
  const here = useRef<string>(undefined)
  useEffect(() => {
    here.current = pathname
    return () => {
      here.current = undefined
    }
  }, [pathname])
  return useCallback(() => {
    const begun = here.current
    const page = shownPage()
    // A page that is being left still knows its own path alone.
    return () => begun !== undefined && here.current === begun && shownPage() === page
  }, [])
}
