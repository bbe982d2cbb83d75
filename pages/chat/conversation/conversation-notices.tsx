/*
 * Small notices for a conversation: an error bar fed by the engine, a warning bar fed by its
 * caller, and an empty state for a user without an organization. Both bars render nothing when
 * they have no text. Dismissing an error sets it to null in the engine, and the bar goes because
 * it reads that same state.
 */
import { CircleAlert, TriangleAlert } from 'lucide-react'
import type { ComponentProps } from 'react'
import { EmptyState } from '@/ui/states'
import type { ChatEngine } from '../engine/chat-engine'
import { useChatEngineState } from '../engine/use-engine'

interface ErrorBannerProps {
  engine: ChatEngine
  /** Begins anew after the thread was deleted. */
  onNewAgent?: (() => void) | undefined
}

/** What went wrong in the conversation, until somebody dismisses it. */
export function ErrorBanner({ engine, onNewAgent }: ErrorBannerProps) {
  const error = useChatEngineState(engine, (state) => state.error)
  if (!error) return null
  // The offer to begin anew hangs on the wording: the error must contain `deleted` in lower case,
  // and the caller must have passed `onNewAgent`.
  return (
    <div
      role="alert"
      className="flex shrink-0 items-center gap-2 border-b border-danger/30 bg-danger/5 px-4 py-2 text-danger"
    >
      <CircleAlert />
      <span className="min-w-0 flex-1 wrap-anywhere">{error}</span>
      {onNewAgent && error.includes('deleted') && <TextButton onClick={onNewAgent}>New agent</TextButton>}
      <TextButton onClick={() => engine.operations.setError(null)}>Dismiss</TextButton>
    </div>
  )
}

export const WarningBanner = ({ text }: { text: string | null }) =>
  text && (
    <p
      role="alert"
      className="shrink-0 border-b border-warning/30 bg-warning/5 px-4 py-2 wrap-anywhere text-warning"
    >
      {text}
    </p>
  )

/**
 * The class comes after the spread and so wins over one that is passed in, while `type` comes
 * before it and can be replaced.
 */
const TextButton = (props: ComponentProps<'button'>) => (
  <button type="button" {...props} className="shrink-0 font-medium underline underline-offset-2" />
)

export const NoOrganization = ({ purpose }: { purpose: string }) => (
  <EmptyState
    icon={<TriangleAlert className="text-warning" />}
    title="No Organization"
    description={`You need to be part of an organization to use ${purpose}.`}
  />
)
