/*
 * Lists the current reactions with the names of their senders, and takes no pointer events, so the
 * tiles below stay clickable. Which reactions are current is decided by the reactions context; an
 * entry disappears here once it has left that list. Additions are announced politely to screen
 * readers, through a label that already holds the name, which is why the visible name is hidden
 * from them.
 */
import { useLocalParticipant } from '@livekit/components-react'
import { DrawnImage } from '@/ui/drawn-image'
import { useJamDirectory } from './participant-directory'
import { shortName } from './reaction-rules'
import { useJamReactions } from './reactions'

/** The reactions of the moment, over the lower edge of the stage. */
export function JamReactionBursts() {
  const { bursts } = useJamReactions()
  const directory = useJamDirectory()
  const { localParticipant } = useLocalParticipant()
  return (
    <ul
      aria-live="polite"
      aria-relevant="additions"
      className="pointer-events-none absolute inset-x-0 bottom-14 z-10 flex flex-wrap items-end justify-center gap-3 px-4"
    >
      {bursts.map(({ id, emoji, senderIdentity }) => {
        const isOwn = senderIdentity === localParticipant.identity
        // A sender whom the directory doesn't know gives an empty name: the label becomes
        // "Reaction: 🎉" and the name below is left out.
        const name = isOwn ? 'You' : shortName(directory.get(senderIdentity)?.name ?? '')
        return (
          <li key={id} className="jam-reaction-burst flex flex-col items-center gap-1">
            <DrawnImage
              label={name ? `${name} reacted with ${emoji}` : `Reaction: ${emoji}`}
              className="text-5xl drop-shadow-lg"
            >
              {emoji}
            </DrawnImage>
            {name && (
              <span
                aria-hidden
                className="rounded-full bg-black/65 px-2 py-0.5 text-xs font-medium text-white"
              >
                {name}
              </span>
            )}
          </li>
        )
      })}
    </ul>
  )
}
