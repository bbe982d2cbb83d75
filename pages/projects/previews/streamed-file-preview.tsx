import type { PreviewKind } from '@/core/file-types'
import { MediaStreamPlayer } from './media-stream-player'

/** The browser's own viewer, the page as wide as the frame. */
export const PdfFrame = ({ url, title }: { url: string; title: string }) => (
  // oxlint-disable-next-line react/iframe-missing-sandbox -- the viewer refuses to run in one; its type is fixed
  <iframe
    src={`${url}#toolbar=0&navpanes=0&view=FitH`}
    title={title}
    className="block size-full border-0 bg-muted"
  />
)

type StreamableKind = Extract<PreviewKind, 'audio' | 'video' | 'pdf'>

export const isStreamableKind = (kind: PreviewKind | null): kind is StreamableKind =>
  kind === 'audio' || kind === 'video' || kind === 'pdf'

interface StreamedFilePreviewProps {
  kind: StreamableKind
  url: string
  title: string
  onExpired: () => void
}

/** Shows a file from its address, without loading it whole. */
export const StreamedFilePreview = ({ kind, url, title, onExpired }: StreamedFilePreviewProps) =>
  kind === 'pdf' ? (
    <PdfFrame url={url} title={title} />
  ) : (
    <MediaStreamPlayer kind={kind} src={url} fileName={title} onLinkExpired={onExpired} />
  )
