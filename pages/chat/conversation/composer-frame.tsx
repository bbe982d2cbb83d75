import type { ReactNode, Ref } from 'react'
import { cn } from '@/ui/cn'
import { conversationWidthClass } from '@/ui/page-layout'
import { ChatComposerDock } from '../composer/composer-dock'

interface ComposerFrameProps {
  ref?: Ref<HTMLDivElement>
  /** Beside a page, where there is less room. */
  isPanel?: boolean
  children: ReactNode
}

/** The composer's place under the messages, with their edges. */
export const ComposerFrame = ({ ref, isPanel = false, children }: ComposerFrameProps) => (
  <ChatComposerDock contentClassName={isPanel ? 'pb-3' : 'pb-4'}>
    <div ref={ref} className={cn(conversationWidthClass, 'flex flex-col gap-1.5 px-6')}>
      {children}
    </div>
  </ChatComposerDock>
)
