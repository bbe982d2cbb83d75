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

export const highlighter = createLowlight({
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
})
