import { useEffect, useMemo, useRef, useState } from 'react'
import { SEALED_PREVIEW_PATH } from '@host/sealed-frames'
import { FRAME_PERMISSIONS } from '@/canvas/runner/frame-watch'
import { Button } from '@/ui/button'
import {
  ASKS_FOR_OTHERS,
  buildHtmlPreviewDocument,
  normalizeSvgMarkup,
  svgPreviewDocument,
} from './preview-documents'
import { PreviewNote } from './preview-states'

const frameClass = 'block size-full border-0'

interface LiveFrameProps {
  title: string
  document: string
  /** The page of the server that writes the document. */
  src: string
}

/**
 * Runs the document's scripts, apart from the application: no storage, no session, no bridge. A frame that is given its
 * document inline inherits the page's policy, which refuses them; so it loads a page that writes what it is sent.
 */
function LiveFrame({ title, document, src }: LiveFrameProps) {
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

/** Calls no server before the reader lets it: whoever wrote the page may want to send out what it has read. */
export function HtmlPreviewFrame({ content, title = 'HTML preview' }: { content: string; title?: string }) {
  const [mayCallOthers, setMayCallOthers] = useState(false)
  const [asksForOthers, setAsksForOthers] = useState(false)
  const document = useMemo(() => buildHtmlPreviewDocument(content, !mayCallOthers), [content, mayCallOthers])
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
  if (document === undefined) return <PreviewNote>Empty HTML document</PreviewNote>
  return (
    <div className="flex size-full flex-col">
      {asksForOthers && !mayCallOthers && (
        <output className="flex flex-wrap items-center gap-2 border-b px-3 py-1.5 text-sm">
          <span className="min-w-40 flex-1 text-muted-foreground">
            Parts of this page lie on other sites. Loading them tells these sites that you read it.
          </span>
          <Button size="sm" onClick={() => setMayCallOthers(true)}>
            Load them
          </Button>
        </output>
      )}
      {/* Pages count on a light ground unless they say otherwise. */}
      <div ref={place} className="min-h-0 flex-1 bg-white [color-scheme:light]">
        <LiveFrame
          key={version}
          title={title}
          document={document}
          src={mayCallOthers ? '/preview-frame.html' : SEALED_PREVIEW_PATH}
        />
      </div>
    </div>
  )
}

/**
 * Neither scripts nor links of a drawing do anything. Browsers save or open elsewhere what is clicked with a key held or
 * another button, so no click gets there, nor the keyboard.
 */
export function SvgPreviewFrame({ content, alt = 'SVG preview' }: { content: string; alt?: string }) {
  const markup = useMemo(() => normalizeSvgMarkup(content), [content])
  if (!markup) return <PreviewNote>Empty SVG</PreviewNote>
  if (!/^<svg/i.test(markup)) return <PreviewNote>Invalid SVG content</PreviewNote>
  return (
    <iframe
      title={alt}
      srcDoc={svgPreviewDocument(markup)}
      sandbox=""
      referrerPolicy="no-referrer"
      tabIndex={-1}
      className={`${frameClass} pointer-events-none`}
    />
  )
}
