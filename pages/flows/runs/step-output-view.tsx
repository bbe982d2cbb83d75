/*
 * Draws the output of a step, whatever its shape. `StepOutputView` picks the form: an HTTP
 * response gets its own layout, a record with a telling text field shows that text with the full
 * JSON folded below, and the rest is shown as text or JSON. Strings and JSON alike end in
 * `OutputText`, the JSON as a fenced block made by `jsonBlock`. The folded parts keep their own
 * open state, and nothing here changes the value.
 */
import { ChevronRight } from 'lucide-react'
import { type ReactNode, useMemo, useState } from 'react'
import { MarkdownContent } from '@/chat/markup/markdown-content'
import { isRecord } from '@/core/json-record'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { type HttpResponse, isHttpResponse, jsonBlock, primaryTextField } from './step-output'

/** It comes from outside: its links are links, and nothing in it opens by itself. */
const OutputText = ({ children }: { children: string }) => (
  <div className="min-w-0 text-sm wrap-anywhere">
    <MarkdownContent artifactsEnabled={false}>{children}</MarkdownContent>
  </div>
)

function JsonView({ value }: { value: unknown }) {
  // Large outputs are turned into text again only when the value changes, not at each render.
  const text = useMemo(() => jsonBlock(value), [value])
  return <OutputText>{text}</OutputText>
}

/**
 * A string skips the JSON step, which would put quotes around it and escape its line breaks.
 */
const TextOrJson = ({ value }: { value: unknown }) =>
  typeof value === 'string' ? <OutputText>{value}</OutputText> : <JsonView value={value} />

function Folded({ title, children }: { title: ReactNode; children: ReactNode }) {
  // Closed at first, and the children are mounted only while it is open, so a folded `JsonView`
  // costs no serialising until somebody looks.
  const [isOpen, setOpen] = useState(false)
  return (
    <div className="min-w-0">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="flex items-center gap-1 rounded-md py-0.5 text-xs text-muted-foreground hover:text-foreground"
      >
        <ChevronRight className={cn('size-3.5 transition-transform', isOpen && 'rotate-90')} />
        {title}
      </button>
      {isOpen && <div className="pt-1">{children}</div>}
    </div>
  )
}

/** Whatever a step has handed on. */
export function StepOutputView({ value }: { value: unknown }) {
  // Only these two count as no output; false, 0 and an empty string go on to the views below.
  if (value === null || value === undefined) return null
  // This has to come before the search for a text field, since a response is a record as well and
  // would lose its layout if it also held a `message`.
  if (isHttpResponse(value)) return <HttpResponseView response={value} />
  const text = isRecord(value) ? primaryTextField(value) : undefined
  // Reached by strings, numbers and lists, and by records in which no known field holds text.
  if (text === undefined) return <TextOrJson value={value} />
  return (
    <div className="flex min-w-0 flex-col gap-1">
      <OutputText>{text}</OutputText>
      <Folded title="Raw JSON">
        <JsonView value={value} />
      </Folded>
    </div>
  )
}

/**
 * A status below 400 gets the success tone, so 302 does and 404 doesn't. The time is tested by
 * type, so 0 still shows as "0ms". A header with several values is joined: `['a', 'b']` reads "a,
 * b".
 */
function HttpResponseView({ response }: { response: HttpResponse }) {
  const { status_code: status, body, response_time_ms: time } = response
  // Missing headers become an empty list, which shows as "Headers (0)".
  const headers = Object.entries(isRecord(response.headers) ? response.headers : {})
  return (
    <div className="flex min-w-0 flex-col gap-2">
      <p className="flex items-center gap-2 text-xs text-muted-foreground tabular-nums">
        <Badge tone={status < 400 ? 'success' : 'danger'}>{status}</Badge>
        {typeof time === 'number' && `${time}ms`}
      </p>
      <Folded title={`Headers (${headers.length})`}>
        {headers.length === 0 && <p className="text-xs text-muted-foreground">No headers</p>}
        <ul className="font-mono text-xs wrap-anywhere">
          {headers.map(([name, value]) => (
            <li key={name}>
              <span className="text-muted-foreground">{name}:</span> {[value].flat().join(', ')}
            </li>
          ))}
        </ul>
      </Folded>
      <section className="flex min-w-0 flex-col gap-1 rounded-lg border p-2">
        <h4 className="text-xs font-medium text-muted-foreground">Body</h4>
        {body === null || body === undefined ? (
          <p className="text-xs text-muted-foreground">empty body</p>
        ) : (
          <TextOrJson value={body} />
        )}
      </section>
      <Folded title="Raw Response">
        <JsonView value={response} />
      </Folded>
    </div>
  )
}
