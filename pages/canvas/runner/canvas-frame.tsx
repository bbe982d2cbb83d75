import { type RefObject, useEffect, useRef, useState } from 'react'
import { useLatest } from '@/core/use-latest'
import { cn } from '@/ui/cn'
import { CANVAS_FRAME_SANDBOX } from './canvas-program'
import { FRAME_PERMISSIONS, useFloodWatch, useKeptKeyboard } from './frame-watch'

interface CanvasFrameProps {
  frame: RefObject<HTMLIFrameElement | null>
  title: string
  /** The canvas with all that it runs on. It starts when it is there. */
  program: string | null
  isShown: boolean
  /** The canvas did what none may do; its frame is gone by then. */
  onStopped: (reason: string) => void
}

/**
 * Runs the code of strangers, apart from everything else. Its document refuses all that would lead outside; what a
 * document can't refuse is watched from here.
 */
export function CanvasFrame({ frame, title, program, isShown, onStopped }: CanvasFrameProps) {
  const [isLoaded, setLoaded] = useState(false)
  const leaving = useRef<MessagePort>(null)
  const [isStopped, setStopped] = useState(false)
  const stop = (reason: string) => {
    leaving.current?.close() // without its frame, the canvas leaves too
    setStopped(true)
    onStopped(reason)
  }
  const { isShielded, letPointerIn } = useKeptKeyboard(frame, () =>
    stop('The canvas kept taking the keyboard and was stopped. Reload to restart it.'),
  )
  useFloodWatch(frame, () => stop('The canvas sent too much and was stopped. Reload to restart it.'))

  const latestStop = useLatest(stop)
  useEffect(() => {
    if (!isLoaded || program === null || leaving.current) return
    const { port1, port2 } = new MessageChannel()
    port1.addEventListener('message', () =>
      latestStop()('The canvas tried to navigate away and was stopped. Reload to restart it.'),
    )
    port1.start()
    leaving.current = port1
    frame.current?.contentWindow?.postMessage(program, '*', [port2])
  }, [isLoaded, program, frame, latestStop])

  if (isStopped) return null
  return (
    // Clipped, not hidden: what is hidden could still be scrolled from inside the frame.
    <div className="relative size-full overflow-clip">
      <iframe
        ref={frame}
        title={title}
        src="/canvas-frame.html"
        sandbox={CANVAS_FRAME_SANDBOX}
        referrerPolicy="no-referrer"
        allow={FRAME_PERMISSIONS}
        onLoad={() => setLoaded(true)}
        className={cn('block size-full border-0 transition-opacity duration-150', !isShown && 'opacity-0')}
      />
      {isShielded && <div className="absolute inset-0" onPointerEnter={letPointerIn} />}
    </div>
  )
}
