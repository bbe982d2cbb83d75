import { Lock, SearchX } from 'lucide-react'
import { useNavigate } from 'react-router'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/states'
import type { ConversationErrorReason } from '../place/message-links'

/** Fills the page of a conversation that can't be opened. */
export function ConversationUnavailable({ reason }: { reason: ConversationErrorReason }) {
  const navigate = useNavigate()
  const isDenied = reason === 'denied'
  return (
    <EmptyState
      icon={isDenied ? <Lock /> : <SearchX />}
      title={isDenied ? "You don't have access to this conversation" : 'Conversation not found'}
      description={
        isDenied
          ? "It's private to its members. Ask someone in it to add you."
          : 'It may have been deleted, or the link is wrong.'
      }
      action={<Button onClick={() => void navigate(ROUTES.DASHBOARD)}>Go to Home</Button>}
    />
  )
}
