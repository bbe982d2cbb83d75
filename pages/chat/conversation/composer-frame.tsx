import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { conversationWidthClass } from '@/ui/page-layout'
import { ChatComposerDock } from '@/chat/composer/composer-dock'

/** The composer's place under the messages, as wide as they are. */
export const ComposerFrame = ({ children }: { children: ReactNode }) => (
  <ChatComposerDock contentClassName="px-4 pb-4">
    <div className={cn(conversationWidthClass, 'flex flex-col gap-1.5')}>{children}</div>
  </ChatComposerDock>
)
