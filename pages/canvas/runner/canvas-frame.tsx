import { type RefObject, useEffect, useRef, useState } from 'react'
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
  const isSent = useRef(false)
  const [isStopped, setStopped] = useState(false)
  const stop = (reason: string) => {
    setStopped(true)
    onStopped(reason)
  }
  const { isShielded, letPointerIn } = useKeptKeyboard(frame, () =>
    stop('The canvas kept taking the keyboard and was stopped. Reload to restart it.'),
  )
  useFloodWatch(frame, () => stop('The canvas sent too much and was stopped. Reload to restart it.'))

  useEffect(() => {
    if (!isLoaded || program === null || isSent.current) return
    isSent.current = true
    frame.current?.contentWindow?.postMessage(program, '*')
  }, [isLoaded, program, frame])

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
        onLoad={() => {
          if (isLoaded) stop('The canvas tried to navigate away and was stopped. Reload to restart it.')
          else setLoaded(true)
        }}
        className={cn('block size-full border-0 transition-opacity duration-150', !isShown && 'opacity-0')}
      />
      {isShielded && <div className="absolute inset-0" onPointerEnter={letPointerIn} />}
    </div>
  )
}
