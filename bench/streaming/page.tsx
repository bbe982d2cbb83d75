/** Draws long answers, whole or as they arrive, and tells how long that took. Runs in a browser. */
import type { ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { Streamdown } from 'streamdown'
import { MarkdownContent } from '@/chat/markup/markdown-content'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { longAnswer } from './long-answer'

const PIECES = 1000

function draw(element: (text: string, streaming: boolean) => ReactNode, texts: readonly string[]): number {
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  const begun = performance.now()
  for (const text of texts) {
    // More than one text means that the answer is arriving. Each piece is committed on its own, as
    // React could otherwise skip some.
    flushSync(() => root.render(<ThemeModeProvider>{element(text, texts.length > 1)}</ThemeModeProvider>))
    // Asking for the box forces the layout, so its cost is part of the time for each piece.
    place.getBoundingClientRect()
  }
  const took = performance.now() - begun
  root.unmount()
  place.remove()
  return took
}

/**
 * Each entry is all the text so far, not just what is new: 2,500 letters give lengths of 3, 5, 8
 * and so on up to the whole.
 */
const arriving = (text: string): string[] =>
  Array.from({ length: PIECES }, (_, n) => text.slice(0, Math.ceil((text.length * (n + 1)) / PIECES)))

const own = (text: string, streaming: boolean) => (
  <MarkdownContent streaming={streaming}>{text}</MarkdownContent>
)
const reference = (text: string) => <Streamdown>{text}</Streamdown>

/**
 * Counts on over all measures, so that no run repeats an earlier seed.
 */
let seed = 0

export const measures = {
  whole: () => draw(own, [longAnswer(seed++)]),
  arriving: () => draw(own, arriving(longAnswer(seed++))),
  reference: () => draw(reference, arriving(longAnswer(seed++))),
}

// Exports of a module are no globals; this lets a script evaluated in the page reach them.
Object.assign(globalThis, { measures })
