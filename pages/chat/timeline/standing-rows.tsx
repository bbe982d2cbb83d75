/** Rows that nobody says: tool calls that no message owns, and calls that have ended. */
import { useContext } from 'react'
import { formatTime } from '@/core/time-text'
import { ToolDetailsPanel } from '../cards/tool-details-panel'
import type { ChatMessage } from '../engine/message/chat-message'
import { JamCallRecordCard } from '../messages/jam-record-card'
import { MessageBoundary } from '../messages/message-boundary'
import { RowHostContext } from '../messages/message-row'

/**
 * A call record wins over tool details when a message has both. The `data-message-id` is what
 * `ScrollKeeper` looks for when it keeps or restores a reading place.
 */
export function StandingRow({ message }: { message: ChatMessage }) {
  // Needs a provider above it, as `MessageList` has: taking a null context apart would throw.
  const { orgUsers, offered, timeZone } = useContext(RowHostContext)!
  // Without `toolDetails`, or with an empty list, the text names the tool: "Used tools: search"
  // gives one entry named "search".
  const { id, jamRecord, toolDetails, timestamp } = message
  return (
    // As far in as the text of other rows.
    <div data-message-id={id} className="py-1.5 pr-6 pl-18">
      <MessageBoundary message={message}>
        {jamRecord ? (
          <JamCallRecordCard
            record={jamRecord}
            orgUsers={orgUsers}
            currentUserId={offered.currentUserId}
            time={formatTime(timestamp, timeZone)}
          />
        ) : (
          <ToolDetailsPanel
            toolDetails={
              toolDetails?.length ? toolDetails : [{ name: message.message.replace('Used tools: ', '') }]
            }
            timestamp={timestamp}
          />
        )}
      </MessageBoundary>
    </div>
  )
}
