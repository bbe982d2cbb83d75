/*
 * Shows who is in the conversation's call and offers one button that starts it, joins it or brings
 * its window to the front. `activeJam` and `inCall` decide the texts and the action together.
 */
import { Headphones } from 'lucide-react'
import type { OrgUser } from '@/core/records'
import { JamParticipantAvatars } from '@/jam/jam-participant-avatars'
import type { ConversationJam } from '@/jam/use-jam'
import { Button } from '@/ui/button'
import { Tooltip } from '@/ui/tooltip'

/**
 * `inCall` is checked first, since a call the user has joined may be active as well.
 */
function callTexts({ activeJam, inCall }: ConversationJam): { label: string; hint: string } {
  if (inCall) return { label: 'In jam', hint: 'Focus jam window' }
  // "Start jam" is also compared with in the button, which then shows the icon alone, so both
  // places must change together.
  return activeJam
    ? { label: 'Join jam', hint: 'Join jam in new window' }
    : { label: 'Start jam', hint: 'Start jam in new window' }
}

/** The call of the conversation, in its header. */
export function CallControls({ jam, orgUsers }: { jam: ConversationJam; orgUsers: readonly OrgUser[] }) {
  const { activeJam, inCall, startOrJoin, openJamWindow } = jam
  const { label, hint } = callTexts(jam)
  // A call with three people gives "Jam live · 3". The 0 is never seen, as the text is drawn only
  // for an active call.
  const live = `Jam live · ${activeJam?.participant_count ?? 0}`
  const participants = activeJam?.participants ?? []
  return (
    <>
      {activeJam &&
        !inCall &&
        (participants.length > 0 ? (
          <JamParticipantAvatars {...{ participants, orgUsers }} label={live} className="@max-2xl:hidden" />
        ) : (
          <span className="text-sm font-medium text-success @max-2xl:hidden">{live}</span>
        ))}
      <Tooltip label={hint}>
        <Button
          size="sm"
          variant="ghost"
          aria-label={label}
          onClick={() => (inCall ? openJamWindow() : void startOrJoin())}
        >
          <Headphones />
          {label !== 'Start jam' && <span className="@max-2xl:hidden">{label}</span>}
        </Button>
      </Tooltip>
    </>
  )
}
