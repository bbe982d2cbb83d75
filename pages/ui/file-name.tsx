import { cn } from './cn'

/** Names that fit wherever files are listed stay in one piece. */
const LONGEST_WHOLE = 26
const END_LENGTH = 10

/** A file's name in one line. Where there is no room its ending stays, which tells a picture from a program. */
export function FileName({ name, className }: { name: string; className?: string }) {
  const letters = Array.from(name)
  const end = letters.length > LONGEST_WHOLE ? letters.splice(-END_LENGTH).join('') : ''
  return (
    <span title={name} className={cn('flex min-w-0 whitespace-pre', className)}>
      <span className="truncate">{letters.join('')}</span>
      {end && <span>{end}</span>}
    </span>
  )
}
