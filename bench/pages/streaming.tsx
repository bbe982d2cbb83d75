/** Draws long answers, whole or as they arrive. */
import { type ComponentType, useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { Streamdown } from 'streamdown'
import { MarkdownContent } from '@/chat/markup/markdown-content'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { longAnswer } from './long-answer'

const PIECES = 1000

interface Answer {
  text: string
  streaming: boolean
}

/**
 * Takes away what the last `prepare` put up; until there is something, it does nothing.
 */
let clear = () => {}

/** Gets ready to show one text after the other, each laid out before the next. */
function prepare(Text: ComponentType<Answer>, texts: readonly string[]): () => void {
  clear()
  // The way into the component from outside. The layout effect fills it during the `flushSync`
  // below, so it is ready before the returned function can run.
  const shown = { set: (_answer: Answer) => {} }
  function Shown() {
    const [answer, setAnswer] = useState<Answer>({ text: '', streaming: texts.length > 1 })
    useLayoutEffect(() => {
      shown.set = setAnswer
    }, [])
    return <Text {...answer} />
  }
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  clear = () => {
    root.unmount()
    place.remove()
  }
  flushSync(() =>
    root.render(
      <ThemeModeProvider>
        <Shown />
      </ThemeModeProvider>,
    ),
  )
  // Only this part is the drawing; the texts, the root and the first empty render are done by now.
  return () => {
    for (const text of texts) {
      // Without `flushSync` React could merge the updates and draw only some of the texts.
      flushSync(() => shown.set({ text, streaming: texts.length > 1 }))
      // Asking for the box forces the layout that would otherwise wait for the next frame.
      place.getBoundingClientRect()
    }
  }
}

/**
 * Each piece is the text from its start, a thousandth longer than the one before: of 50,300
 * characters the first shows 51 and the last all.
 */
const arriving = (text: string): string[] =>
  Array.from({ length: PIECES }, (_, n) => text.slice(0, Math.ceil((text.length * (n + 1)) / PIECES)))

const Own = ({ text, streaming }: Answer) => <MarkdownContent streaming={streaming}>{text}</MarkdownContent>
const Reference = ({ text }: Answer) => <Streamdown>{text}</Streamdown>

/**
 * Goes up with each `prepare`, so that no answer comes twice and finds earlier work to reuse.
 */
let seed = 0

const answers = {
  whole: () => prepare(Own, [longAnswer(seed++)]),
  arriving: () => prepare(Own, arriving(longAnswer(seed++))),
  reference: () => prepare(Reference, arriving(longAnswer(seed++))),
}

let draw = () => {}

const streamingBench = {
  prepare(answer: keyof typeof answers) {
    draw = answers[answer]()
  },
  draw: () => draw(),
}

declare global {
  interface Window {
    streamingBench: typeof streamingBench
  }
}
window.streamingBench = streamingBench
