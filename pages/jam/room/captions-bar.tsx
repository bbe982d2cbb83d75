/*
 * Shows the caption lines as a scrolling strip that screen readers announce politely, or nothing
 * while captions are off. The lines arrive joined and in order from useJamCaptions, and each one
 * looks up its speaker again for a name and picture. Older lines are dimmed, and a line that isn't
 * final is in italics.
 */
import { useLayoutEffect, useRef } from 'react'
import { UserAvatar } from '@/ui/avatar'
import { cn } from '@/ui/cn'
import { speakerLabel } from './caption-lines'
import { type JamCaptionEntry, useJamCaptions } from './captions'
import { useJamParticipant } from './participant-directory'

/** What is being said, above the controls. */
export function JamCaptionsBar() {
  const { enabled, lines } = useJamCaptions()
  const strip = useRef<HTMLDivElement>(null)
  // Whatever has changed, what was said last stays in sight.
  useLayoutEffect(() => {
    // Without a dependency list this runs after every render, before the browser paints, so no
    // frame shows the old scroll position. The ref is null while captions are off.
    strip.current?.scrollTo({ top: strip.current.scrollHeight })
  })
  if (!enabled) return null
  return (
    <div
      ref={strip}
      aria-live="polite"
      aria-relevant="additions text"
      data-captions
      className="max-h-32 min-h-14 shrink-0 overflow-y-auto rounded-lg bg-surface-raised px-3 py-2"
    >
      {lines.length === 0 && (
        <p className="py-2 text-center text-sm text-muted-foreground">What people say shows here.</p>
      )}
      {lines.map((line, at) => (
        <JamCaptionLine key={line.key} line={line} isNewest={at === lines.length - 1} />
      ))}
    </div>
  )
}

/**
 * The directory's name wins over the line's speaker. Either may hold an e-mail address, which
 * speakerLabel cuts out.
 */
function JamCaptionLine({ line, isNewest }: { line: JamCaptionEntry; isNewest: boolean }) {
  const person = useJamParticipant(line.userId)
  const label = speakerLabel(person?.name || line.speaker)
  return (
    <div className={cn('flex gap-2 py-1', !isNewest && 'opacity-60')}>
      <UserAvatar label={label} userId={line.userId} imageUrl={person?.profileImageUrl} size="xs" />
      <div className="min-w-0">
        <p className="text-xs text-muted-foreground">{label}</p>
        <p className={cn('wrap-anywhere', !line.isFinal && 'italic')}>{line.text}</p>
      </div>
    </div>
  )
}
