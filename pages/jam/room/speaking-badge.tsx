import { useSpeakingParticipants } from '@livekit/components-react'
import type { Participant } from 'livekit-client'
import { type JamDirectory, participantLabel, useJamDirectory } from './participant-directory'
import { isNonAgentParticipant } from './participants'

const firstWord = (name: string) => name.trim().split(/\s+/)[0]

export function speakingTexts(
  speakers: readonly Pick<Participant, 'identity' | 'name' | 'isLocal' | 'isAgent'>[],
  directory: JamDirectory,
): { text: string; tooltip: string } | null {
  const people = speakers.filter(isNonAgentParticipant)
  const [speaker] = people
  if (!speaker) return null
  if (people.length > 1)
    return { text: `${people.length} speaking`, tooltip: `${people.length} participants speaking` }
  const name = participantLabel(directory.get(speaker.identity), speaker)
  const text = speaker.isLocal ? 'You' : firstWord(name) || 'Someone'
  return { text, tooltip: `${text} is speaking` }
}

/** Who talks right now. */
export function JamSpeakingBadge() {
  const texts = speakingTexts(useSpeakingParticipants(), useJamDirectory())
  return (
    <output>
      {texts && (
        <span
          title={texts.tooltip}
          className="flex max-w-40 items-center gap-1.5 rounded-full bg-success/12 px-2.5 py-0.5 text-xs font-medium text-success"
        >
          <span className="size-1.5 shrink-0 animate-pulse rounded-full bg-success motion-reduce:animate-none" />
          <span className="truncate">{texts.text}</span>
        </span>
      )}
    </output>
  )
}
