import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { conversationWidthClass } from '@/ui/page-layout'
import { ChatComposerDock } from '../composer/composer-dock'

interface ComposerFrameProps {
  /** Beside a page, where there is less room. */
  isPanel?: boolean
  children: ReactNode
}

/** The composer's place under the messages, as wide as they are. */
export const ComposerFrame = ({ isPanel = false, children }: ComposerFrameProps) => (
  <ChatComposerDock contentClassName={isPanel ? 'px-3 pb-3' : 'px-4 pb-4'}>
    <div className={cn(conversationWidthClass, 'flex flex-col gap-1.5')}>{children}</div>
  </ChatComposerDock>
)
