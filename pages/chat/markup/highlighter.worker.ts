/** Colours code beside the page: some takes a grammar longer than anybody waits. */
import { tokensOf } from './code-tokens'
import { makeHighlighter } from './highlighter'

const learning = makeHighlighter()

addEventListener('message', ({ data }: MessageEvent<{ language: string; code: string }>) => {
  void learning.then((highlighter) => {
    const { language, code } = data
    postMessage(highlighter.registered(language) ? tokensOf(highlighter.highlight(language, code)) : null)
  })
})

// Only from now on does it count how long an answer takes.
void learning.then(() => postMessage('ready'))
