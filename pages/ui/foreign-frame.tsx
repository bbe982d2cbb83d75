import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { SEALED_FRAME_PATH } from '@host/sealed-frame'
import { useLatest } from '@/core/use-latest'
import { cn } from './cn'
import { FRAME_PERMISSIONS, useFloodWatch, useKeptKeyboard } from './frame-watch'

interface ForeignFrameProps {
  title: string
  /** What notices call it. */
  kind: 'canvas' | 'page'
  /** A script, or a document with scripts of its own. It starts when it is there. */
  content: { script: string } | { document: string } | null
  sandbox: string
  /** Nothing leaves the frame unless the user has allowed it. */
  mayCallOthers?: boolean
  /** It did what none may do. The frame has to go. */
  onStopped: (notice: string) => void
  /** Something that lies on another site was refused. */
  onRefused?: () => void
  frame?: RefObject<HTMLIFrameElement | null>
  className?: string | undefined
}

/**
 * Runs what strangers have written, apart from everything else: no storage, no session, no bridge. Its document refuses
 * all that would lead outside; what a document can't refuse is watched from here.
 */
export function ForeignFrame(props: ForeignFrameProps) {
  const { title, kind, content, sandbox, mayCallOthers = false, className } = props
  const ownFrame = useRef<HTMLIFrameElement>(null)
  const frame = props.frame ?? ownFrame
  const [isLoaded, setLoaded] = useState(false)
  const news = useRef<MessagePort>(null)
  const latest = useLatest(props)
  const stop = (what: string) => {
    news.current?.close() // without its frame, the content leaves too
    latest().onStopped(`The ${kind} ${what} and was stopped. Reload to restart it.`)
  }
  const latestStop = useLatest(stop)
  const { isShielded, letPointerIn } = useKeptKeyboard(frame, () => stop('kept taking the keyboard'))
  useFloodWatch(frame, () => stop('sent too much'))

  useEffect(() => {
    if (!isLoaded || content === null || news.current) return
    const { port1, port2 } = new MessageChannel()
    port1.addEventListener('message', ({ data }: MessageEvent<string>) => {
      if (data === 'left') latestStop()('tried to navigate away')
      else latest().onRefused?.()
    })
    port1.start()
    news.current = port1
    frame.current?.contentWindow?.postMessage(content, '*', [port2])
  }, [isLoaded, content, frame, latest, latestStop])
  useLayoutEffect(() => () => news.current?.close(), [])

  return (
    // Clipped, not hidden: what is hidden could still be scrolled from inside the frame.
    <div className="relative size-full overflow-clip">
      <iframe
        ref={frame}
        title={title}
        src={mayCallOthers ? '/preview-frame.html' : SEALED_FRAME_PATH}
        sandbox={sandbox}
        referrerPolicy="no-referrer"
        allow={FRAME_PERMISSIONS}
        // What the content goes to comes here too, and its own end of loading.
        onLoad={() => setLoaded(true)}
        className={cn('block size-full border-0', className)}
      />
      {isShielded && <div className="absolute inset-0" onPointerEnter={letPointerIn} />}
    </div>
  )
}
