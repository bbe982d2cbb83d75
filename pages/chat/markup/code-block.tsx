import { Fragment, memo, useEffect, useReducer, useRef, useState } from 'react'
import { colourCode, knownColours } from './code-colours'
import { CodeFrame } from './code-frame'
import { type CodeToken, inParts, splitTokens } from './code-tokens'
import { whenNearView } from '@/ui/near-view'

const draw = ([text, look]: CodeToken, index: number) =>
  look ? (
    <span key={index} className={look}>
      {text}
    </span>
  ) : (
    text
  )

/** The browser looks for what is under the pointer in every piece of a line, unless they lie in boxes. */
const Tokens = memo(({ tokens }: { tokens: readonly CodeToken[] }) =>
  inParts(tokens).map(({ isPart, tokens }, index) =>
    isPart ? (
      <span key={index} className="inline-block">
        {tokens.map(draw)}
      </span>
    ) : (
      <Fragment key={index}>{tokens.map(draw)}</Fragment>
    ),
  ),
)

/** The colours of code that grows. Lines that leave nothing open, such as a comment, are coloured once. */
class GrowingColours {
  /** Each holds one or more lines, and is drawn once. */
  settled: { text: string; tokens: CodeToken[] }[] = []
  private settledText = ''
  private open: { text: string; tokens: readonly CodeToken[] } = { text: '', tokens: [] }
  private wanted = ''
  private isRunning = false

  constructor(
    private readonly language: string,
    private readonly onChange: () => void,
  ) {}

  /** What follows the settled lines, as far as it is coloured yet. */
  openTokens(code: string): CodeToken[] {
    const rest = code.slice(this.settledText.length)
    const { text, tokens } = this.open
    const isKnown = text !== '' && rest.startsWith(text)
    return isKnown ? [...tokens, [rest.slice(text.length), '']] : [[rest, '']]
  }

  follow(code: string): void {
    if (!code.startsWith(this.settledText)) {
      this.settled = []
      this.settledText = ''
    }
    this.wanted = code
    if (!this.isRunning) void this.run()
  }

  private async run(): Promise<void> {
    this.isRunning = true
    while (this.wanted !== this.settledText + this.open.text) {
      const before = this.settledText
      const text = this.wanted.slice(before.length)
      const colours = await colourCode(this.language, text, { isGrowing: true })
      // Another text has taken the place meanwhile.
      if (!this.wanted.startsWith(before + text) || before !== this.settledText) continue
      const [settled, open] = splitTokens(colours?.tokens ?? [[text, '']], colours?.settled ?? 0)
      if (settled.length > 0) {
        const lines = text.slice(0, colours!.settled)
        this.settled = [...this.settled, { text: lines, tokens: settled }]
        this.settledText += lines
      }
      this.open = { text: text.slice(colours?.settled ?? 0), tokens: open }
      this.onChange()
    }
    this.isRunning = false
  }
}

interface ColouredProps {
  language: string
  code: string
}

function Growing({ language, code }: ColouredProps) {
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const [colours] = useState(() => new GrowingColours(language, redraw))
  useEffect(() => colours.follow(code), [colours, code])
  return (
    <>
      {colours.settled.map(({ tokens }, index) => (
        <div key={index}>
          <Tokens tokens={tokens} />
        </div>
      ))}
      <div>
        <Tokens tokens={colours.openTokens(code)} />
      </div>
    </>
  )
}

function Complete({ language, code }: ColouredProps) {
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const colours = knownColours(language, code)
  const isKnown = colours !== undefined
  const place = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    if (isKnown) return undefined
    return whenNearView(place.current!, () => void colourCode(language, code).then(redraw))
  }, [language, code, isKnown])
  return <span ref={place}>{colours ? <Tokens tokens={colours.tokens} /> : code}</span>
}

interface CodeBlockProps {
  language: string
  children: string
  /** More of it is to come. */
  growing?: boolean
}

export const CodeBlock = memo(function CodeBlock({ language, children: code, growing }: CodeBlockProps) {
  const name = language.toLowerCase()
  // What has grown keeps its lines when it is complete: nothing is coloured twice, and nothing changes.
  const [Coloured] = useState(() => (growing ? Growing : Complete))
  return (
    <CodeFrame label={name} source={code}>
      <pre className="overflow-x-auto p-3 font-mono text-xs/relaxed">
        <code className="code">
          <Coloured language={name} code={code} />
        </code>
      </pre>
    </CodeFrame>
  )
})
