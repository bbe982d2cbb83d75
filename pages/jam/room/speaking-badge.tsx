/*
 * Shows a small badge that tells either the state of the connection or who is talking. The
 * speakers reported by the media kit are first reduced to those still present, then speakingTexts
 * drops agents and words the rest with names from the call's directory. A connection that isn't up
 * yet or is lost takes precedence over any speaker.
 */
import { useParticipants, useSpeakingParticipants } from '@livekit/components-react'
import type { Participant } from 'livekit-client'
import { cn } from '@/ui/cn'
import { useIsConnecting, useIsReconnecting } from './connection'
import { type JamDirectory, participantLabel, useJamDirectory } from './participant-directory'
import { isNonAgentParticipant } from './participants'

/**
 * An empty or blank name gives an empty string, which lets the caller fall back to 'Someone'.
 */
const firstWord = (name: string) => name.trim().split(/\s+/)[0]

export function speakingTexts(
  speakers: readonly Pick<Participant, 'identity' | 'name' | 'isLocal' | 'isAgent'>[],
  directory: JamDirectory,
): { text: string; tooltip: string } | null {
  // Agents go before the count, so one person beside an agent is still shown by name: Ann and a
  // bot give 'Ann', you and Ann give '2 speaking'.
  const people = speakers.filter(isNonAgentParticipant)
  const [speaker] = people
  if (!speaker) return null
  if (people.length > 1)
    return { text: `${people.length} speaking`, tooltip: `${people.length} participants speaking` }
  const name = participantLabel(directory.get(speaker.identity), speaker)
  if (speaker.isLocal) return { text: 'You', tooltip: 'You are speaking' }
  const text = firstWord(name) || 'Someone'
  return { text, tooltip: `${text} is speaking` }
}

const CONNECTING = { text: 'Connecting…', tooltip: 'You are not in the call yet' }
const RECONNECTING = {
  text: 'Reconnecting…',
  tooltip: 'The connection is lost, and others may not hear you',
}

/** Who talks right now, or why nobody can be heard. */
export function JamSpeakingBadge() {
  const isConnecting = useIsConnecting()
  const isLost = useIsReconnecting()
  // Who left in the middle of a word still counts as speaking for the media kit.
  const present = useParticipants()
  const speakers = useSpeakingParticipants().filter(({ identity }) =>
    present.some((one) => one.identity === identity),
  )
  const speaking = speakingTexts(speakers, useJamDirectory())
  const [texts, tone] = isConnecting
    ? [CONNECTING, 'bg-surface-sunken text-muted-foreground']
    : isLost
      ? [RECONNECTING, 'bg-danger/12 text-danger']
      : [speaking, 'bg-success/12 text-success']
  // The output element stays even when it is empty: it is a live region, and screen readers
  // announce text that changes inside it.
  return (
    <output>
      {texts && (
        <span
          title={texts.tooltip}
          className={cn(
            'flex max-w-40 items-center gap-1.5 rounded-full px-2.5 py-0.5 text-xs font-medium',
            tone,
          )}
        >
          <span className="size-1.5 shrink-0 animate-pulse rounded-full bg-current motion-reduce:animate-none" />
          <span className="truncate">{texts.text}</span>
        </span>
      )}
    </output>
  )
}
