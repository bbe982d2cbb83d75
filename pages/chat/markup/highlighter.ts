/** Colours code. Loaded with the first code that is shown. */
import { common, createLowlight } from 'lowlight'
import clojure from 'highlight.js/lib/languages/clojure'
import cmake from 'highlight.js/lib/languages/cmake'
import dart from 'highlight.js/lib/languages/dart'
import dockerfile from 'highlight.js/lib/languages/dockerfile'
import dos from 'highlight.js/lib/languages/dos'
import elixir from 'highlight.js/lib/languages/elixir'
import fsharp from 'highlight.js/lib/languages/fsharp'
import groovy from 'highlight.js/lib/languages/groovy'
import haskell from 'highlight.js/lib/languages/haskell'
import http from 'highlight.js/lib/languages/http'
import julia from 'highlight.js/lib/languages/julia'
import latex from 'highlight.js/lib/languages/latex'
import matlab from 'highlight.js/lib/languages/matlab'
import nginx from 'highlight.js/lib/languages/nginx'
import powershell from 'highlight.js/lib/languages/powershell'
import protobuf from 'highlight.js/lib/languages/protobuf'
import scala from 'highlight.js/lib/languages/scala'

const grammars = {
  ...common,
  clojure,
  cmake,
  dart,
  dockerfile,
  dos,
  elixir,
  fsharp,
  groovy,
  haskell,
  http,
  julia,
  latex,
  matlab,
  nginx,
  powershell,
  protobuf,
  scala,
}

/** Languages that read well by the grammar of another. */
const RELATIVES = {
  groovy: ['gradle'],
  ini: ['env', 'hcl', 'properties', 'terraform', 'tf'],
  objectivec: ['objective'],
  sql: ['mysql', 'pgsql', 'postgresql', 'sqlite'],
  xml: ['svelte', 'vue'],
}

/** Milliseconds of a frame that learning may take. */
const SLICE = 5

type Highlighter = ReturnType<typeof createLowlight>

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
  highlighter.registerAlias(RELATIVES)
  return highlighter
}
