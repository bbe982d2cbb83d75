import { CloudOff, Lock, SearchX } from 'lucide-react'
import { useNavigate } from 'react-router'
import { messageOf } from '@/core/message-of'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/states'
import { conversationErrorReason } from '../place/message-links'

/** Fills the page of a conversation that can't be opened, or not yet. */
export function ConversationUnavailable({ error }: { error: unknown }) {
  const navigate = useNavigate()
  const reason = conversationErrorReason(error)
  if (reason === null)
    return (
      <EmptyState
        icon={<CloudOff />}
        title="This conversation can't be reached"
        description={`It opens by itself as soon as it can. ${messageOf(error, '')}`.trim()}
      />
    )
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
