/** A text as the blocks that it renders in, one by one: those that have settled, and the one at its end. */
import { settlePoints } from './split-settled-markdown'

interface MarkdownBlocks {
  settled: readonly string[]
  tail: string
}

/** Splits one text again and again while it grows, each time from where it had settled. */
export function blockSplitter(): (text: string) => MarkdownBlocks {
  let settledText = ''
  let blocks: MarkdownBlocks = { settled: [], tail: '' }
  return (text) => {
    if (!text.startsWith(settledText)) {
      settledText = ''
      blocks = { settled: [], tail: '' }
    }
    const tail = text.slice(settledText.length)
    if (tail === blocks.tail) return blocks
    const points = settlePoints(tail)
    const cut = points.at(-1) ?? 0
    const added = points.map((point, index) => tail.slice(points[index - 1] ?? 0, point))
    settledText = text.slice(0, settledText.length + cut)
    blocks = {
      settled: added.length > 0 ? [...blocks.settled, ...added] : blocks.settled,
      tail: tail.slice(cut),
    }
    return blocks
  }
}
