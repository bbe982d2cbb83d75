/*
 * Shows the placeholder and tips on the composer's signs in turn, each sliding up into the place
 * of the one before. A timer moves the index on, and the classes of each hint follow from its
 * distance to that index. With reduced motion the timer is off and the placeholder stands alone.
 */
import { Fragment, useState } from 'react'
import { useInterval } from '@/core/clock'
import { cn } from '@/ui/cn'
import { usePrefersReducedMotion } from '@/ui/reduced-motion'

const HINT_ROTATION_MS = 6500

/** The signs that open menus stand out. */
const Hint = ({ text }: { text: string }) =>
  text.split(/([@/])/).map((part, place) =>
    place % 2 === 0 ? (
      // oxlint-disable-next-line react/no-array-index-key -- the parts of one text never change places
      <Fragment key={place}>{part}</Fragment>
    ) : (
      // oxlint-disable-next-line react/no-array-index-key -- see above
      <span key={place} className="font-semibold text-muted-foreground">
        {part}
      </span>
    ),
  )

interface RotatingComposerHintsProps {
  /** The placeholder. */
  primary: string
  enableSkills: boolean
}

export function RotatingComposerHints({ primary, enableSkills }: RotatingComposerHintsProps) {
  const isStill = usePrefersReducedMotion()
  const [current, setCurrent] = useState(0)
  const hints = [
    primary,
    'Use @ to mention people, files, or connections',
    ...(enableSkills ? ['Use / to insert a workspace skill'] : []),
  ]
  const { length } = hints
  useInterval(() => setCurrent((current) => (current + 1) % length), HINT_ROTATION_MS, { enabled: !isStill })
  if (isStill) return <span className="block truncate">{primary}</span>

  // The hints lie on top of each other and take up no room, so the longest one, by its number of
  // characters, is laid out unseen to give the box its size.
  const longest = hints.reduce((longest, hint) => (hint.length > longest.length ? hint : longest))
  // Adding the length keeps the index from going negative: with three hints, 0 gives (0 + 3 - 1) %
  // 3 = 2. That hint leaves upwards.
  const before = (current + length - 1) % length
  return (
    <span className="relative block overflow-hidden">
      <span className="invisible block truncate">{longest}</span>
      {hints.map((hint, place) => (
        <span
          key={hint}
          className={cn(
            'absolute inset-0 truncate transition duration-700 ease-[cubic-bezier(0.22,1,0.36,1)]',
            place !== current && 'opacity-0',
            place !== current && (place === before ? '-translate-y-[115%]' : 'translate-y-[115%]'),
          )}
        >
          <Hint text={hint} />
        </span>
      ))}
    </span>
  )
}
