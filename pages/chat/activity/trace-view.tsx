/** What an agent thinks and says on its way to an answer. */
import { Lightbulb, MessageSquareText } from 'lucide-react'
import { Fragment, memo, type ReactNode, useEffect, useRef, useState } from 'react'
import { cutText } from '@/core/cut-text'
import type { MentionLookups } from '@/core/markup/mention-labels'
import { markupToPlainText } from '@/core/markup/plain-text'
import { cn } from '@/ui/cn'
import type { ToolDetail } from '../engine/message/chat-message'
import { ThinkingText } from './thinking-text'
import {
  TraceAccordion,
  TraceAccordionContent,
  TraceAccordionItem,
  TraceAccordionTrigger,
} from './trace-accordion'
import type { TurnSegment } from './trace-segments'

/** `streaming`: the text still grows. */
export type RenderNarration = (text: string, options: { streaming: boolean }) => ReactNode

/**
 * Defined once outside the component: a function made anew on each render would defeat the memo of
 * `Narration`.
 */
const plainNarration: RenderNarration = (text) => <p className="whitespace-pre-wrap">{text}</p>

interface NarrationProps {
  text: string
  streaming: boolean
  /**
   * Compared by identity like the other props, so a caller should hand in the same function as
   * long as the drawing stays the same.
   */
  render: RenderNarration
  testId: string
}

/** Told apart by its values, so that only the text that grows is drawn anew. */
const Narration = memo(function Narration({ text, streaming, render, testId }: NarrationProps) {
  return <div data-testid={testId}>{render(text, { streaming })}</div>
})

interface TurnTimelineProps {
  segments: readonly TurnSegment[]
  renderNarration?: RenderNarration | undefined
  /**
   * Without it, decisions are passed over and only narration is drawn.
   */
  renderDecisions?: ((details: readonly ToolDetail[]) => ReactNode) | undefined
  tailText?: string | undefined
}

/** What the agent has said and people have decided, then what it is saying. */
export function TurnTimeline({
  segments,
  renderNarration = plainNarration,
  renderDecisions,
  tailText = '',
}: TurnTimelineProps) {
  // A tail of nothing but whitespace counts as none, so no empty block takes up a gap in the
  // column.
  const hasTail = tailText.trim() !== ''
  if (segments.length === 0 && !hasTail) return null
  return (
    <div data-testid="turn-timeline" className="flex min-w-0 flex-col gap-3">
      {segments.map((segment) =>
        segment.kind === 'decisions' ? (
          <Fragment key={segment.id}>{renderDecisions?.(segment.details)}</Fragment>
        ) : (
          <Narration
            key={segment.id}
            testId="turn-narration"
            text={segment.text}
            render={renderNarration}
            streaming={false}
          />
        ),
      )}
      {hasTail && <Narration testId="turn-stream-tail" text={tailText} render={renderNarration} streaming />}
    </div>
  )
}

/** Shows the end of a text that grows, and where its newest part begins. */
function GrowingText({ text }: { text: string }) {
  const box = useRef<HTMLDivElement>(null)
  // True when the text is higher than its box. The fade at the top is drawn only then, so a short
  // text stays fully legible.
  const [isCut, setIsCut] = useState(false)
  // `knownLength` says how many characters stood there before the latest change. What lies behind
  // it is the newest part.
  const [shown, setShown] = useState({ text: '', knownLength: 0 })
  // State is set while rendering, so React renders again at once, before the old split can be
  // seen. The comparison ends this after one round. When 'Let me' grows to 'Let me look',
  // `knownLength` becomes 6 and ' look' is the newest part. A text that got shorter is taken for
  // another one and starts at 0.
  if (shown.text !== text)
    setShown({ text, knownLength: text.length < shown.text.length ? 0 : shown.text.length })
  useEffect(() => {
    const element = box.current!
    // Told after the layout and before the picture, so the end is in view in the same frame.
    const observer = new ResizeObserver(() => {
      // The browser limits the value to the lowest position there is, so this reaches the end
      // without subtracting the height of the box.
      element.scrollTop = element.scrollHeight
      setIsCut(element.scrollHeight > element.clientHeight)
    })
    observer.observe(element)
    // The box stops growing at its maximum height, after which only the paragraph inside tells of
    // new lines. Both have to be observed. The paragraph element must stay the same, as the effect
    // runs only once.
    observer.observe(element.firstElementChild!)
    return () => observer.disconnect()
  }, [])
  // The key of the span changes with `knownLength`, so the newest part is mounted as a new element
  // and its class takes effect afresh.
  return (
    <div ref={box} className={cn('max-h-30 overflow-y-hidden', isCut && 'mask-t-from-60%')}>
      <p className="whitespace-pre-wrap">
        {text.slice(0, shown.knownLength)}
        <span key={shown.knownLength} className="thought-arrival">
          {text.slice(shown.knownLength)}
        </span>
      </p>
    </div>
  )
}

/**
 * A text that doesn't grow is shown at full height, without the box that follows its end.
 */
function ThoughtTraceBody({ text, animated }: { text: string; animated: boolean }) {
  return (
    <div data-testid="thought-trace-body" className="text-sm wrap-anywhere text-muted-foreground">
      {animated ? <GrowingText text={text} /> : <p className="whitespace-pre-wrap">{text}</p>}
    </div>
  )
}

interface TextTraceRowProps {
  /**
   * Also the value of the accordion's only item, so that `defaultValue` can name it as the open
   * one.
   */
  id: string
  content: string | undefined
  animated?: boolean
  defaultOpen?: boolean | undefined
  mentionLookups?: MentionLookups | undefined
}

/**
 * A thought opens by itself while it is animated, unless `defaultOpen` says otherwise.
 * `MessageTraceRow` stays closed without it.
 */
export function ThoughtTraceRow({
  id,
  content = '',
  animated = false,
  defaultOpen = animated,
  mentionLookups,
}: TextTraceRowProps) {
  if (!content.trim()) return null
  return (
    <TraceAccordion type="single" collapsible {...(defaultOpen && { defaultValue: id })}>
      <TraceAccordionItem value={id} data-testid="thought-trace">
        <TraceAccordionTrigger hideChevron>
          <Lightbulb aria-hidden className="size-3.5" />
          {animated ? <ThinkingText showDots={false}>Thought</ThinkingText> : 'Thought'}
        </TraceAccordionTrigger>
        <TraceAccordionContent autoHeight={animated}>
          <ThoughtTraceBody text={markupToPlainText(content, mentionLookups)} animated={animated} />
        </TraceAccordionContent>
      </TraceAccordionItem>
    </TraceAccordion>
  )
}

/**
 * Counted in the characters of the converted text: 80 still stand whole, 81 are cut.
 */
const PREVIEW_LENGTH = 80

/**
 * A cut right behind a word can leave a blank before the ellipsis: 'a word …' becomes 'a word…'.
 */
const previewOf = (text: string): string =>
  text.length <= PREVIEW_LENGTH ? text : cutText(text, PREVIEW_LENGTH).replace(/\s+…$/, '…')

export function MessageTraceRow({
  id,
  content = '',
  animated = false,
  defaultOpen = false,
  mentionLookups,
}: TextTraceRowProps) {
  if (!content.trim()) return null
  // Converted before the preview is cut, so the cut can't fall into the middle of markup. The
  // header and the opened row share the result.
  const text = markupToPlainText(content, mentionLookups)
  return (
    <TraceAccordion type="single" collapsible {...(defaultOpen && { defaultValue: id })}>
      <TraceAccordionItem value={id}>
        <TraceAccordionTrigger chevronPosition="left">
          <MessageSquareText aria-hidden className="size-3.5" />
          {animated ? (
            <ThinkingText>Message</ThinkingText>
          ) : (
            <span className="truncate">{previewOf(text)}</span>
          )}
        </TraceAccordionTrigger>
        <TraceAccordionContent>
          <p className="text-sm wrap-anywhere whitespace-pre-wrap text-muted-foreground">{text}</p>
        </TraceAccordionContent>
      </TraceAccordionItem>
    </TraceAccordion>
  )
}
