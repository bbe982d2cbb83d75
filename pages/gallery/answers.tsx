/*
 * Shows one report twice: whole, and as it arrives. A timer lengthens the received part, and
 * useRevealedText turns that into the part to show.
 */
import { useEffect, useState } from 'react'
import { MarkdownContent } from '@/chat/markup/markdown-content'
import { useRevealedText } from '@/chat/markup/revealed-text'
import { Button } from '@/ui/button'
import { REPORT } from './report'
import { Chapter } from './specimen'

/**
 * Characters added per burst, so 225 a second with the pause below.
 */
const BURST = 90
const BURST_MS = 400

/** The report as it would arrive from an agent: in bursts. */
function Arriving() {
  // May end beyond the report's length; slice then returns all of it, and no further timer starts.
  const [length, setLength] = useState(0)
  const live = length < REPORT.length
  useEffect(() => {
    if (!live) return undefined
    const timer = setTimeout(() => setLength(length + BURST), BURST_MS)
    return () => clearTimeout(timer)
  }, [length, live])
  const shown = useRevealedText(REPORT.slice(0, length), 'report', live)
  return <MarkdownContent streaming={live || shown.length < REPORT.length}>{shown}</MarkdownContent>
}

export function Answers() {
  // Used as a key, so each click mounts a new Arriving that begins at zero.
  const [run, setRun] = useState(0)
  return (
    <Chapter title="Answers">
      <div className="mx-auto max-w-180 px-6 py-8">
        <MarkdownContent>{REPORT}</MarkdownContent>
      </div>
      <div className="mx-auto min-h-200 max-w-180 px-6 py-8">
        <Button className="mb-4" onClick={() => setRun(run + 1)}>
          {run === 0 ? 'Let it arrive' : 'Again'}
        </Button>
        {run > 0 && <Arriving key={run} />}
      </div>
    </Chapter>
  )
}
