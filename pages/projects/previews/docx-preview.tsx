import { useLayoutEffect, useRef } from 'react'
import { useAsyncValue } from '@/core/use-async-value'
import { cn } from '@/ui/cn'
import { PreviewStatus } from './preview-states'

const OUTSIDE_LINK = /^(?:https?|mailto):/i

/** Links of the document lead out of the application, or to a place in the document, or nowhere. */
function tameLinks(body: HTMLElement): void {
  for (const link of body.querySelectorAll('a')) {
    const target = link.getAttribute('href') ?? ''
    if (OUTSIDE_LINK.test(target)) Object.assign(link, { target: '_blank', rel: 'noopener noreferrer' })
    else if (target.startsWith('#'))
      link.addEventListener('click', (event) => {
        event.preventDefault()
        body.querySelector(`#${CSS.escape(target.slice(1))}`)?.scrollIntoView()
      })
    else link.removeAttribute('href')
  }
}

/** What has a style ask a server. Lists need the first two escapes, and others can hide an address. */
const CALLS_OUT = /url\((?!["']?data:)|image-set\(|@import|\\(?!9"|a0")/i

/** Styles come from the document as they stand, and nobody is to learn by them that it is read. */
function tameStyles(body: HTMLElement): void {
  for (const style of body.querySelectorAll('style')) if (CALLS_OUT.test(style.textContent)) style.remove()
  for (const element of body.querySelectorAll('[style]'))
    if (CALLS_OUT.test(element.getAttribute('style')!)) element.removeAttribute('style')
}

/** Pages that are wider than the panel scroll from their left edge on. */
const PAGE_STYLE = `
.docx-wrapper { box-sizing: border-box; width: max-content; min-width: 100%; padding: 1rem; background: none }
.docx-wrapper > section.docx { margin-bottom: 1rem }`

/** The document's pages. Its own styles come with them, which is why they need a root of their own. */
async function renderDocument(blob: Blob): Promise<HTMLElement> {
  const { renderAsync } = await import('docx-preview')
  const body = document.createElement('div')
  await renderAsync(blob, body, undefined, {
    inWrapper: true,
    ignoreLastRenderedPageBreak: true,
    experimental: true,
    // Documents of another kind inside the document: they would run in the application.
    renderAltChunks: false,
    useBase64URL: true,
  })
  tameLinks(body)
  tameStyles(body)
  const style = document.createElement('style')
  style.textContent = PAGE_STYLE
  body.append(style)
  return body
}

export function DocxPreview({ blob }: { blob: Blob }) {
  const host = useRef<HTMLDivElement>(null)
  const { value: body, error } = useAsyncValue(blob, renderDocument, "Couldn't open this document")
  useLayoutEffect(() => {
    const root = host.current!.shadowRoot ?? host.current!.attachShadow({ mode: 'open' })
    root.replaceChildren(...(body ? [body] : []))
  }, [body])

  return (
    <>
      {!body && <PreviewStatus error={error} />}
      {/* Whatever place a document gives its parts, none of them lies over the application. */}
      <div className={cn('size-full contain-paint', !body && 'hidden')}>
        <div ref={host} className="size-full overflow-auto bg-muted text-black [color-scheme:light]" />
      </div>
    </>
  )
}
