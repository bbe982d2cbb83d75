import { CloudOff, Lock, SearchX } from 'lucide-react'
import { useNavigate } from 'react-router'
import { messageOf } from '@/core/message-of'
import { ROUTES } from '@/core/paths'
import { usePersistedDraft } from '@/core/stores/drafts'
import { Button } from '@/ui/button'
import { CopySnippet } from '@/ui/copy-snippet'
import { EmptyState } from '@/ui/states'
import { useDraftKey } from '@/workspace/draft-key'
import { LoadingNotice } from './conversation-messages'
import { conversationErrorReason } from '../place/message-links'

interface ConversationUnavailableProps {
  /** None while it is on its way. */
  error: unknown
  /** As `Conversation` has it. */
  draftName: string | null
  loading?: string
}

/** Fills the page of a conversation that can't be opened, or not yet. What was written there stays in reach. */
export function ConversationUnavailable({ error, draftName, loading = '' }: ConversationUnavailableProps) {
  const navigate = useNavigate()
  const [draft] = usePersistedDraft(useDraftKey(draftName))
  if (!error) return <LoadingNotice text={loading} />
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
        <>
          {isDenied
            ? "It's private to its members. Ask someone in it to add you."
            : 'It may have been deleted, or the link is wrong.'}
          {draft.trim() !== '' && (
            <div className="mt-4 text-left">
              <p className="mb-1">What you have written here isn't sent:</p>
              <div className="max-h-60 overflow-y-auto">
                <CopySnippet label="your text" value={draft} />
              </div>
            </div>
          )}
        </>
      }
      action={<Button onClick={() => void navigate(ROUTES.DASHBOARD)}>Go to Home</Button>}
    />
  )
}
