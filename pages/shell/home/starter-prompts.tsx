/*
 * Offers fixed texts as buttons with which a conversation can begin. A press hands the text to
 * `onChoose`, with the mention in front where there is one; what happens to it then is up to the
 * parent. In a container narrower than 32rem the buttons stand in a column and those from the
 * third on are hidden.
 */
import { Bot, List, type LucideIcon, Sparkles } from 'lucide-react'

interface StarterPrompt {
  Icon: LucideIcon
  mention?: string
  /**
   * Also the React key of the button, so no two prompts may share a text.
   */
  text: string
}

const HOME_STARTER_PROMPTS: readonly StarterPrompt[] = [
  { Icon: Bot, mention: '@orvel', text: 'What can you help me with in this project?' },
  { Icon: List, text: 'Summarize the current state of this project' },
  { Icon: Sparkles, text: 'What should we work on next?' },
]

interface StarterPromptsProps {
  isDisabled: boolean
  onChoose: (text: string) => void
}

/** Texts to begin with, one press away. */
export const StarterPrompts = ({ isDisabled, onChoose }: StarterPromptsProps) => (
  <div className="@container/prompts short:hidden">
    <div className="flex flex-wrap gap-1.5 @max-[32rem]/prompts:flex-col @max-[32rem]/prompts:flex-nowrap @max-[32rem]/prompts:items-start">
      {HOME_STARTER_PROMPTS.map(({ Icon, mention, text }) => (
        <button
          key={text}
          type="button"
          disabled={isDisabled}
          onClick={() => onChoose(mention ? `${mention} ${text}` : text)}
          className="flex min-h-7 max-w-full items-center gap-1.5 rounded-full border bg-surface-main px-3 text-left text-sm text-muted-foreground transition-colors hover:border-border-strong hover:bg-hover hover:text-foreground disabled:opacity-50 @max-[32rem]/prompts:nth-[n+3]:hidden"
        >
          <Icon className="size-3.5" />
          <span className="min-w-0 truncate">
            {mention && <span className="font-medium text-primary">{mention} </span>}
            {text}
          </span>
        </button>
      ))}
    </div>
  </div>
)
