import { useEffect, useRef, useState } from 'react'
import { toast } from 'sonner'

const TIME_TO_READ = 5000

/**
 * What went wrong with a decision. It stands in the card; when the card gives way to what came of the call, before
 * anybody could read it, it is told beside the page.
 */
export function useFailure(): [text: string | null, setText: (text: string | null) => void] {
  const [text, setText] = useState<string | null>(null)
  const card = useRef({ isShown: false, text, since: 0 })
  useEffect(() => {
    const { current } = card
    current.isShown = true
    return () => {
      current.isShown = false
      if (current.text && Date.now() - current.since < TIME_TO_READ) toast.error(current.text)
    }
  }, [])
  const fail = (next: string | null) => {
    const { current } = card
    Object.assign(current, { text: next, since: Date.now() })
    if (current.isShown) setText(next)
    else if (next) toast.error(next)
  }
  return [text, fail]
}
