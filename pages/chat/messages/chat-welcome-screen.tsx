/*
 * Lays out a centred greeting in two variants chosen by isDm: one names the other side, the other
 * asks a fixed question and can offer children and prompt buttons. It keeps no state; a clicked
 * prompt is handed to the caller, who decides what happens with it.
 */
import { Bot, MessageCircle } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'

interface ChatWelcomeScreenProps {
  /**
   * The heading in a direct conversation; otherwise it appears only in the default sentence, which
   * a given subtitle replaces.
   */
  title: string
  /** Empty until it is known what it names; what is suggested shows with it. */
  subtitle?: string | undefined
  icon?: ReactNode
  /**
   * Each prompt doubles as its React key, so the list must hold no duplicates.
   */
  suggestedPrompts?: readonly string[]
  /**
   * Without a handler the prompts aren't drawn, even if some are given.
   */
  onSuggestedPromptClick?: ((prompt: string) => void) | undefined
  /** A conversation among people, in which nothing is suggested. */
  isDm?: boolean
  className?: string
  children?: ReactNode
}

/** What an empty conversation shows. */
export function ChatWelcomeScreen({
  title,
  subtitle,
  icon,
  suggestedPrompts = [],
  onSuggestedPromptClick,
  isDm = false,
  className,
  children,
}: ChatWelcomeScreenProps) {
  // Used only when subtitle is missing: the ?? operator lets an empty string through, so the line
  // then stays blank.
  const beginning = isDm
    ? `This is the very beginning of your conversation with ${title}.`
    : `Start a conversation in ${title}.`
  // With an empty subtitle the prompts are made invisible, not left out, and the paragraph keeps a
  // minimum height of one line. Both hold their space, so the layout doesn't jump when the
  // subtitle arrives.
  return (
    <div
      className={cn(
        'flex min-h-90 flex-1 flex-col items-center justify-center gap-3 p-6 text-center',
        className,
      )}
    >
      {isDm ? (
        <span className="flex size-12 items-center justify-center rounded-full bg-muted text-muted-foreground">
          {icon ?? <MessageCircle className="size-5!" />}
        </span>
      ) : (
        <span className="flex size-13 items-center justify-center rounded-xl bg-primary-soft text-primary">
          {icon ?? <Bot className="size-6!" />}
        </span>
      )}
      <h2 className="text-xl font-semibold">{isDm ? title : 'What can I help with?'}</h2>
      <p className="min-h-lh text-base text-muted-foreground">{subtitle ?? beginning}</p>
      {!isDm && children}
      {!isDm && onSuggestedPromptClick && suggestedPrompts.length > 0 && (
        <div
          className={cn('flex max-w-2xl flex-wrap justify-center gap-2 pt-2', subtitle === '' && 'invisible')}
        >
          {suggestedPrompts.map((prompt) => (
            <Button
              key={prompt}
              onClick={() => onSuggestedPromptClick(prompt)}
              className="h-auto min-h-8 rounded-full py-1.5 whitespace-normal"
            >
              {prompt}
            </Button>
          ))}
        </div>
      )}
    </div>
  )
}
