import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { cn } from '@/ui/cn'
import { conversationWidthClass } from '@/ui/page-layout'

const HEIGHT_VARIABLE = '--chat-composer-dock-height'

interface ChatComposerDockProps {
  contentClassName?: string | undefined
  children: ReactNode
}

/**
 * Holds the composer over the end of the conversation, with the edges of its messages. The nearest element with
 * `data-chat-composer-root` learns how high the dock is, so that no message stays hidden under it.
 */
export function ChatComposerDock({ contentClassName, children }: ChatComposerDockProps) {
  const dock = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const element = dock.current!
    const root = element.closest<HTMLElement>('[data-chat-composer-root]')
    if (!root) return undefined
    const tell = () =>
      root.style.setProperty(HEIGHT_VARIABLE, `${Math.ceil(element.getBoundingClientRect().height)}px`)
    tell()
    const observer = new ResizeObserver(tell)
    observer.observe(element)
    return () => {
      observer.disconnect()
      root.style.removeProperty(HEIGHT_VARIABLE)
    }
  }, [])
  return (
    <div ref={dock} className="pointer-events-none absolute inset-x-0 bottom-0 z-10">
      <div className="h-20 bg-linear-to-t from-surface-main from-20% via-surface-main/80 via-45% to-transparent" />
      <div className={cn('pointer-events-auto bg-surface-main pb-4', contentClassName)}>
        <div className={cn(conversationWidthClass, 'flex flex-col gap-1.5 px-6')}>{children}</div>
      </div>
    </div>
  )
}
