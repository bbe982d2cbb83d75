/*
 * Chooses what stands in the place of a conversation that isn't open. Without an error it is a
 * loading notice; with one, the reason found in the error leads to a page for a passing failure,
 * for denied access or for something not found. The last two also show the unsent draft and other
 * unsaved texts for copying, since the user can't get back to the fields they were written in.
 */
import { CloudOff, Lock, SearchX } from 'lucide-react'
import { useNavigate } from 'react-router'
import { messageOf } from '@/core/message-of'
import { ROUTES } from '@/core/paths'
import { usePersistedDraft } from '@/core/stores/drafts'
import { useAwaitedField } from '@/core/waiting-keys'
import { Button } from '@/ui/button'
import { CopySnippet } from '@/ui/copy-snippet'
import { EmptyState } from '@/ui/states'
import { useDraftKey } from '@/workspace/draft-key'
import { LoadingNotice } from './conversation-messages'
import { conversationErrorReason } from '../place/message-links'

const NOT_FOUND = { conversation: 'Conversation not found', project: 'Project not found' }

interface ConversationUnavailableProps {
  /** None while it is on its way. */
  error: unknown
  what?: keyof typeof NOT_FOUND
  /** As `Conversation` has them. */
  draftName?: string | null
  draftKey?: string | null
  /** What else the user has written there, and where. */
  unsaved?: readonly { place: string; text: string }[]
  loading?: string
}

/** Fills the page of a conversation that can't be opened, or not yet. What was written there stays in reach. */
export function ConversationUnavailable({
  error,
  what = 'conversation',
  draftName = null,
  draftKey,
  unsaved = [],
  loading = '',
}: ConversationUnavailableProps) {
  const navigate = useNavigate()
  const namedKey = useDraftKey(draftName)
  // A `draftKey` goes before the key made from the name; null or undefined falls back to the
  // latter. Both are hooks and run in either case, also before the returns below.
  const [draft] = usePersistedDraft(draftKey ?? namedKey)
  useAwaitedField(!error)
  if (!error) return <LoadingNotice text={loading} />
  // A null reason is treated as a failure that passes, so there is neither a button nor a kept
  // text. `trim` takes away the space that is left when the error has no message.
  const reason = conversationErrorReason(error)
  if (reason === null)
    return (
      <EmptyState
        icon={<CloudOff />}
        title="This conversation can't be reached"
        description={`It opens by itself as soon as it can. ${messageOf(error, '')}`.trim()}
      />
    )
  // Each reason other than `denied` is told as not found.
  const isDenied = reason === 'denied'
  return (
    <EmptyState
      icon={isDenied ? <Lock /> : <SearchX />}
      title={isDenied ? `You don't have access to this ${what}` : NOT_FOUND[what]}
      description={
        <>
          {isDenied
            ? "It's private to its members. Ask someone in it to add you."
            : 'It may have been deleted, or the link is wrong.'}
          {draft.trim() !== '' && <KeptText about="What you have written here isn't sent:" text={draft} />}
          {unsaved.map(({ place, text }) => (
            <KeptText key={place} about={`What you have written in ${place} isn't saved:`} text={text} />
          ))}
        </>
      }
      action={<Button onClick={() => void navigate(ROUTES.DASHBOARD)}>Go to Home</Button>}
    />
  )
}

const KeptText = ({ about, text }: { about: string; text: string }) => (
  <div className="mt-4 text-left">
    <p className="mb-1 wrap-anywhere">{about}</p>
    <div className="max-h-60 overflow-y-auto">
      <CopySnippet label="your text" value={text} />
    </div>
  </div>
)
