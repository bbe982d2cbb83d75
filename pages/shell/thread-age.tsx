import { useNow } from '@/core/clock'
import { formatRelativeAge } from '@/core/time-text'

/** How long ago something last happened. It stays true while it shows. */
export function ThreadAge({ time }: { time: string | null | undefined }) {
  const age = formatRelativeAge(time, useNow(30_000))
  if (!age) return null
  return (
    <time dateTime={time!} title={age.full} aria-label={`Last activity ${age.compact} ago`}>
      {age.compact}
    </time>
  )
}
