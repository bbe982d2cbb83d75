import { useRef } from 'react'
import { desktopBridge } from '@/core/desktop/bridge'
import type { PreviewKind } from '@/core/file-types'
import { useWindowEvent } from '@/core/use-window-event'
import { MediaStreamPlayer } from './media-stream-player'

/** The browser's own viewer, the page as wide as the frame. */
function PdfFrame({ url, title }: { url: string; title: string }) {
  const frame = useRef<HTMLIFrameElement>(null)
  // In a browser, the viewer leads the whole window where a link leads. Nothing refuses that, but the user is asked.
  const ask = (event: BeforeUnloadEvent) => {
    const isJustClicked = document.activeElement === frame.current && navigator.userActivation.isActive
    if (isJustClicked) event.preventDefault()
  }
  useWindowEvent('beforeunload', ask, !desktopBridge())
  return (
    // oxlint-disable-next-line react/iframe-missing-sandbox -- the viewer refuses to run in one; its type is fixed
    <iframe
      ref={frame}
      src={`${url}#toolbar=0&navpanes=0&view=FitH`}
      title={title}
      className="block size-full border-0 bg-muted"
    />
  )
}

type StreamableKind = Extract<PreviewKind, 'audio' | 'video' | 'pdf'>

export const isStreamableKind = (kind: PreviewKind | null): kind is StreamableKind =>
  kind === 'audio' || kind === 'video' || kind === 'pdf'

interface StreamedFilePreviewProps {
  kind: StreamableKind
  url: string
  title: string
  onExpired?: (() => void) | undefined
}

/** Shows a file from its address, without loading it whole. */
export const StreamedFilePreview = ({ kind, url, title, onExpired }: StreamedFilePreviewProps) =>
  kind === 'pdf' ? (
    <PdfFrame url={url} title={title} />
  ) : (
    <MediaStreamPlayer kind={kind} src={url} fileName={title} onLinkExpired={onExpired} />
  )
