import { useDeferredValue, useLayoutEffect } from 'react'
import { useLocation } from 'react-router'

/** Kinds of conversations that have been on show. Their code is there, so that the next one needs no waiting for it. */
const fetchedKinds = new Set<string>()

const conversationKind = (path: string): string | undefined =>
  /^\/(p|threads|topics|dms)\/(?!new$|.*\/main$)/.exec(path)?.[1]

/** Whether the page of the path takes the place of the one before in the very step that leads there. */
export function isPageAtHand(path: string): boolean {
  const kind = conversationKind(path)
  return kind !== undefined && fetchedKinds.has(kind)
}

/** Stands beside a page, and so is in the document when all of the page is. */
export function NoteFetched({ path }: { path: string }) {
  const kind = conversationKind(path)
  useLayoutEffect(() => {
    if (kind) fetchedKinds.add(kind)
  }, [kind])
  return null
}

/** Of the page that shows: the one before keeps its place until the next has been fetched. */
export function useShownPath(): string {
  const { pathname } = useLocation()
  const fetched = useDeferredValue(pathname)
  return isPageAtHand(pathname) ? pathname : fetched
}
