/** Colours code. Loaded with the first code that is shown. */
import { common, createLowlight } from 'lowlight'
import clojure from 'highlight.js/lib/languages/clojure'
import dart from 'highlight.js/lib/languages/dart'
import dockerfile from 'highlight.js/lib/languages/dockerfile'
import elixir from 'highlight.js/lib/languages/elixir'
import haskell from 'highlight.js/lib/languages/haskell'
import nginx from 'highlight.js/lib/languages/nginx'
import powershell from 'highlight.js/lib/languages/powershell'
import protobuf from 'highlight.js/lib/languages/protobuf'
import scala from 'highlight.js/lib/languages/scala'

const grammars = {
  ...common,
  clojure,
  dart,
  dockerfile,
  elixir,
  haskell,
  nginx,
  powershell,
  protobuf,
  scala,
}

/** Milliseconds of a frame that learning may take. */
const SLICE = 5

export type Highlighter = ReturnType<typeof createLowlight>

/** Learns the languages a few at a time: all at once would hold up the page. */
export async function makeHighlighter(): Promise<Highlighter> {
  const highlighter = createLowlight()
  let begun = performance.now()
  for (const [name, grammar] of Object.entries(grammars)) {
    highlighter.register(name, grammar)
    if (performance.now() - begun < SLICE) continue
    await new Promise((resolve) => setTimeout(resolve))
    begun = performance.now()
  }
  return highlighter
}
