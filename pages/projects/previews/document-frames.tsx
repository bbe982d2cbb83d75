import { TriangleAlert } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Button } from '@/ui/button'
import { ForeignFrame } from '@/ui/foreign-frame'
import { EmptyState } from '@/ui/states'
import { buildHtmlPreviewDocument, normalizeSvgMarkup, svgPreviewDocument } from './preview-documents'
import { PreviewNote } from './preview-states'

interface HtmlPreviewFrameProps {
  content: string
  title?: string
}

/** Calls no server before the reader lets it: whoever wrote the page may want to send out what it has read. */
export function HtmlPreviewFrame({ content, title = 'HTML preview' }: HtmlPreviewFrameProps) {
  // What the reader allows, they allow to this very text.
  return <HtmlPage key={content} content={content} title={title} />
}

function HtmlPage({ content, title }: Required<HtmlPreviewFrameProps>) {
  const [mayCallOthers, setMayCallOthers] = useState(false)
  const [asksForOthers, setAsksForOthers] = useState(false)
  const [notice, setNotice] = useState<string | null>(null)
  const page = useMemo(() => {
    const document = buildHtmlPreviewDocument(content, !mayCallOthers)
    return document === undefined ? null : { document }
  }, [content, mayCallOthers])
  if (!page) return <PreviewNote>Empty HTML document</PreviewNote>
  if (notice !== null)
    return (
      <EmptyState
        icon={<TriangleAlert />}
        title={notice}
        action={<Button onClick={() => setNotice(null)}>Reload</Button>}
      />
    )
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
      <div className="min-h-0 flex-1 bg-white [color-scheme:light]">
        <ForeignFrame
          key={String(mayCallOthers)}
          kind="page"
          title={title}
          content={page}
          sandbox="allow-scripts"
          mayCallOthers={mayCallOthers}
          onStopped={setNotice}
          onRefused={() => setAsksForOthers(true)}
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
      className="pointer-events-none block size-full border-0"
    />
  )
}
