/*
 * Draws the card of a finished call and words the two texts it needs, a length and a list of
 * names. The card turns the participants' ids into people once, and that list feeds both the
 * shortened sentence and the dialog that names everybody. Whether the viewer is among the missed
 * decides the icon, the headline and the details. The notice about group mentions uses
 * `summarizeNames` too, so a change to its wording shows there as well.
 */
import { Headphones, PhoneMissed } from 'lucide-react'
import { useState } from 'react'
import type { OrgUser } from '@/core/records'
import { UserAvatar } from '@/ui/avatar'
import { Dialog } from '@/ui/dialog'
import { findOrgUser, orgUserDisplayName, orgUserImageUrl } from '@/ui/members'
import type { JamCallRecord } from '../engine/message/chat-message'

const MOST_NAMES = 3

/**
 * Seconds are rounded and a negative length becomes 0, but minutes and hours are cut down: 3720
 * seconds are 62 minutes, which leave a rest of 2 and give '1 hr 2 min'. A rest of 0 is left out.
 */
export function jamDurationText(seconds: number): string {
  if (seconds < 60) return `${Math.max(0, Math.round(seconds))} sec`
  const minutes = Math.floor(seconds / 60)
  if (minutes < 60) return `${minutes} min`
  const rest = minutes % 60
  return `${Math.floor(minutes / 60)} hr${rest > 0 ? ` ${rest} min` : ''}`
}

/** "Ann, Ben and Cleo"; of more than three the first two and how many others. */
export function summarizeNames(names: readonly string[]): { text: string; isCollapsed: boolean } {
  const isCollapsed = names.length > MOST_NAMES
  // Four names become two and '2 others'. Three are still shown whole, so the number of others is
  // at least 2 and the plural holds.
  const shown = isCollapsed ? [...names.slice(0, 2), `${names.length - 2} others`] : names
  // Reversing brings the last entry to the front, where it can be split off; the rest is turned
  // back before it is joined. An empty list takes the default and gives an empty text.
  const [last = '', ...others] = shown.toReversed()
  const text = others.length > 0 ? `${others.toReversed().join(', ')} and ${last}` : last
  return { text, isCollapsed }
}

interface Person {
  id: string
  name: string
  imageUrl: string | undefined
}

interface JamParticipantsDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  people: readonly Person[]
  duration: string
}

const JamParticipantsDialog = ({ people, duration, ...dialog }: JamParticipantsDialogProps) => (
  <Dialog {...dialog} title="In this jam" description={`${people.length} people · ${duration}`} size="sm">
    <ul className="flex flex-col gap-2.5">
      {people.map(({ id, name, imageUrl }) => (
        <li key={id} className="flex items-center gap-2.5">
          <UserAvatar label={name} userId={id} imageUrl={imageUrl} size="sm" />
          <span className="min-w-0 truncate">{name}</span>
        </li>
      ))}
    </ul>
  </Dialog>
)

interface JamCallRecordCardProps {
  record: JamCallRecord
  orgUsers: readonly OrgUser[]
  currentUserId?: string | null | undefined
  /** When the call ended, as it is shown. */
  time?: string | undefined
}

/** A call that is over: who was in it, or that the viewer missed it. */
export function JamCallRecordCard({ record, orgUsers, currentUserId, time }: JamCallRecordCardProps) {
  const [showsAll, setShowsAll] = useState(false)
  const people = record.participants.map((id): Person => {
    const user = findOrgUser(orgUsers, id)
    const name = id === currentUserId ? 'You' : orgUserDisplayName(user, 'Someone')
    return { id, name, imageUrl: orgUserImageUrl(user) }
  })
  const duration = jamDurationText(record.durationSec)
  const isMissed = Boolean(currentUserId) && record.missed.includes(currentUserId!)
  // Empty if the viewer started the call or no starter is recorded; `startedBy` is then empty too
  // and drops out of the details.
  const starter = record.startedBy && record.startedBy !== currentUserId ? record.startedBy : ''
  const startedBy = starter && `Started by ${orgUserDisplayName(findOrgUser(orgUsers, starter), 'Someone')}`
  const details = [isMissed ? startedBy : duration, time].filter(Boolean).join(' · ')

  const { text, isCollapsed } = summarizeNames(people.map(({ name }) => name))
  const verb = people.length === 1 && people[0]!.name !== 'You' ? 'was' : 'were'
  return (
    <div className="flex items-start gap-2.5">
      <span
        className={`grid size-8 shrink-0 place-items-center rounded-lg bg-muted ${isMissed ? 'text-danger' : 'text-muted-foreground'}`}
      >
        {isMissed ? <PhoneMissed /> : <Headphones />}
      </span>
      <div className="min-w-0">
        {isMissed ? (
          <p className="font-semibold">You missed a jam</p>
        ) : (
          <p>
            <strong className="font-semibold">{text}</strong> {verb} in a jam{' '}
            {isCollapsed && (
              <button
                type="button"
                onClick={() => setShowsAll(true)}
                className="text-primary hover:underline"
              >
                See all
              </button>
            )}
          </p>
        )}
        {details && <p className="text-sm text-muted-foreground">{details}</p>}
      </div>
      <JamParticipantsDialog open={showsAll} onOpenChange={setShowsAll} people={people} duration={duration} />
    </div>
  )
}
