import { type CSSProperties, useEffect, useMemo, useRef, useState } from 'react'
import { SEALED_PREVIEW_PATH } from '@host/sealed-frames'
import { FRAME_PERMISSIONS } from '@/canvas/runner/frame-watch'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import {
  ASKS_FOR_OTHERS,
  buildHtmlPreviewDocument,
  normalizeSvgMarkup,
  svgPreviewDocument,
} from './preview-documents'
import { PreviewNote } from './preview-states'

interface FrameProps {
  title: string
  style?: CSSProperties | undefined
}

const frameClass = 'block size-full border-0'

/**
 * Neither scripts nor links of the document do anything. Browsers save or open elsewhere what is clicked with a key held
 * or another button, so no click gets there, nor the keyboard.
 */
const StillFrame = ({ document, title, style }: FrameProps & { document: string }) => (
  <iframe
    title={title}
    srcDoc={document}
    sandbox=""
    referrerPolicy="no-referrer"
    tabIndex={-1}
    style={style}
    className={cn(frameClass, 'pointer-events-none')}
  />
)

/**
 * Runs the document's scripts, apart from the application. A frame that is given its document inline inherits the
 * page's policy, which refuses them; so it loads a page that writes what it is sent.
 */
function LiveFrame({
  document,
  title,
  style,
  src = '/preview-frame.html',
}: FrameProps & { document: string; src?: string }) {
  const isSent = useRef(false)
  return (
    <iframe
      title={title}
      src={src}
      sandbox="allow-scripts"
      referrerPolicy="no-referrer"
      allow={FRAME_PERMISSIONS}
      onLoad={({ currentTarget }) => {
        // The document's own end of loading, and whatever it goes to, come here too.
        if (isSent.current) return
        isSent.current = true
        currentTarget.contentWindow?.postMessage(document, '*')
      }}
      style={style}
      className={frameClass}
    />
  )
}

/** Rises with each new text, so that a frame can be made anew for it. */
function useVersionOf(text: string | undefined): number {
  const [known, setKnown] = useState({ text, version: 0 })
  if (known.text !== text) setKnown({ text, version: known.version + 1 })
  return known.version
}

interface HtmlPreviewFrameProps extends Partial<FrameProps> {
  content: string
  allowScripts?: boolean
}

/** The document has no part in the application: no storage, no session, no bridge. */
function HtmlPreviewFrame({
  content,
  title = 'HTML preview',
  allowScripts = false,
  style,
}: HtmlPreviewFrameProps) {
  const document = useMemo(() => buildHtmlPreviewDocument(content), [content])
  const version = useVersionOf(document)
  if (document === undefined) return <PreviewNote>Empty HTML document</PreviewNote>
  const Frame = allowScripts ? LiveFrame : StillFrame
  return (
    // Pages count on a light ground unless they say otherwise.
    <div className="size-full bg-white [color-scheme:light]">
      <Frame key={version} document={document} title={title} style={style} />
    </div>
  )
}

/**
 * A page that opens by itself. It calls no server before the reader lets it: whoever wrote it may want to send out what
 * it has read.
 */
export function SealedHtmlPreview({
  content,
  title = 'HTML preview',
}: Pick<HtmlPreviewFrameProps, 'content' | 'title'>) {
  const [isOpen, setIsOpen] = useState(false)
  const [asksForOthers, setAsksForOthers] = useState(false)
  const document = useMemo(() => buildHtmlPreviewDocument(content, true), [content])
  const version = useVersionOf(document)
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const hear = ({ source, data }: MessageEvent) => {
      const frame = place.current?.querySelector('iframe')
      if (data === ASKS_FOR_OTHERS && frame && source === frame.contentWindow) setAsksForOthers(true)
    }
    window.addEventListener('message', hear)
    return () => window.removeEventListener('message', hear)
  }, [])
  if (isOpen) return <HtmlPreviewFrame content={content} title={title} allowScripts />
  if (document === undefined) return <PreviewNote>Empty HTML document</PreviewNote>
  return (
    <div className="flex size-full flex-col">
      {asksForOthers && (
        <output className="flex flex-wrap items-center gap-2 border-b px-3 py-1.5 text-sm">
          <span className="min-w-40 flex-1 text-muted-foreground">
            Parts of this page lie on other sites. Loading them tells these sites that you read it.
          </span>
          <Button size="sm" onClick={() => setIsOpen(true)}>
            Load them
          </Button>
        </output>
      )}
      <div ref={place} className="min-h-0 flex-1 bg-white [color-scheme:light]">
        <LiveFrame key={version} document={document} title={title} src={SEALED_PREVIEW_PATH} />
      </div>
    </div>
  )
}

interface SvgPreviewFrameProps {
  content: string
  alt?: string
  style?: CSSProperties
}

export function SvgPreviewFrame({ content, alt = 'SVG preview', style }: SvgPreviewFrameProps) {
  const markup = useMemo(() => normalizeSvgMarkup(content), [content])
  if (!markup) return <PreviewNote>Empty SVG</PreviewNote>
  if (!/^<svg/i.test(markup)) return <PreviewNote>Invalid SVG content</PreviewNote>
  return <StillFrame document={svgPreviewDocument(markup)} title={alt} style={style} />
}
