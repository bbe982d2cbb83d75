/*
 * Draws the pill that marks a running call.
 */
import { Headphones } from 'lucide-react'
import { DrawnImage } from '@/ui/drawn-image'

const participants = (count: number): string => `${count} participant${count === 1 ? '' : 's'}`

/** A call is going on in the conversation. */
export function JamLiveBadge({ count }: { count: number }) {
  // A count of 0 is also what `useActiveJams` gives for an unknown number, so label and pill then
  // leave the number out. 1 reads "1 participant", 2 reads "2 participants".
  return (
    <DrawnImage
      label={count > 0 ? `Jam live with ${participants(count)}` : 'Jam live'}
      className="inline-flex h-4.5 items-center gap-1 rounded-full border border-success/30 bg-surface-main px-1.5 text-2xs font-semibold text-success tabular-nums"
    >
      <Headphones className="size-3" />
      {count > 0 && count}
    </DrawnImage>
  )
}
