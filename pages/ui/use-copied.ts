import { useState } from 'react'
import { useTimeout } from '@/core/clock'
import { tellFailure } from './tell-failure'

const SHOWN_MS = 2000

/** Copies a text, and says so for two seconds, or that it failed. */
export function useCopied(): [copied: boolean, copy: (text: string) => void] {
  const [copiedAt, setCopiedAt] = useState(0)
  useTimeout(() => setCopiedAt(0), SHOWN_MS, copiedAt)
  const copy = (text: string) => {
    navigator.clipboard.writeText(text).then(
      () => setCopiedAt(Date.now()),
      (error: unknown) => {
        setCopiedAt(0)
        tellFailure("Couldn't copy the text", error)
      },
    )
  }
  return [copiedAt > 0, copy]
}
