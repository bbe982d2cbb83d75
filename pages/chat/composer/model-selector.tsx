/*
 * Lets the user pick one of three chat models through a PillMenu. It keeps no state: the parent
 * passes the chosen type in and hears of a new choice through the callback.
 */
import { Brain, Sparkle, Zap } from 'lucide-react'
import type { ChatModelType } from './model-type'
import { PillMenu, type PillOption } from './pill-menu'

const CHAT_MODEL_OPTIONS: readonly PillOption<ChatModelType>[] = [
  { value: 'instant', label: 'Instant', description: 'Quick questions. Costs the least', icon: <Zap /> },
  {
    value: 'default',
    label: 'Balanced',
    description: 'Everyday work. Good for most tasks',
    icon: <Sparkle />,
  },
  { value: 'thinking', label: 'Thinking', description: 'Hard problems. Slower, costs more', icon: <Brain /> },
]

interface ChatModelSelectorProps {
  modelType: ChatModelType
  onModelTypeChange: (modelType: ChatModelType) => void
}

export function ChatModelSelector({ modelType, onModelTypeChange }: ChatModelSelectorProps) {
  // A type without an option is shown as the second entry, "default", so moving the entries about
  // changes this fallback. The data attribute still carries the type as it was passed.
  const shown = CHAT_MODEL_OPTIONS.find(({ value }) => value === modelType) ?? CHAT_MODEL_OPTIONS[1]!
  return (
    <PillMenu
      options={CHAT_MODEL_OPTIONS}
      shown={shown}
      onChoose={onModelTypeChange}
      label={`Model: ${shown.label}`}
      tooltip={shown.description}
      widthClass="w-70"
      shrinks
      data-testid="chat-model-selector"
      data-model-type={modelType}
    />
  )
}
