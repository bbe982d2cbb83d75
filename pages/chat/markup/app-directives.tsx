/** The cards that connected services put into messages. */
import { Globe, ImageIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { lookUp } from '@/core/look-up'
import { formatDateTime } from '@/core/time-text'
import { OutsidePicture } from '../media/outside-picture'
import { OutsideLink } from './markdown-links'

/**
 * Passes on an absolute https address unchanged, and answers undefined for other schemes, for
 * values that aren't strings, and for text with quotes, braces or white space. Callers then leave
 * out the picture or the link.
 */
const safeHttpsUrl = (value: unknown): string | undefined =>
  typeof value === 'string' && !/["{}\s]/.test(value) && /^https:/i.test(value) && URL.canParse(value)
    ? value
    : undefined

const ACCENTS: Readonly<Record<string, string>> = {
  good: 'var(--success)',
  warning: 'var(--warning)',
  danger: 'var(--danger)',
}

/**
 * Takes a hex colour of three or six digits as it stands, or a name from the table: "good" becomes
 * the success variable. "#12345" has five digits and ends up with the border colour, as does a
 * missing value.
 */
const accentColor = (color = ''): string =>
  /^#(?:[\da-f]{3}|[\da-f]{6})$/i.test(color) ? color : (lookUp(ACCENTS, color) ?? 'var(--border-strong)')

interface AppCardProps {
  color?: string
  thumb?: string
  children?: ReactNode
}

export function AppCard({ color, thumb, children }: AppCardProps) {
  const picture = safeHttpsUrl(thumb)
  return (
    <div className="app-card" style={{ borderLeftColor: accentColor(color) }}>
      {picture && (
        <OutsidePicture
          src={picture}
          alt=""
          className="app-card-thumb object-cover"
          standIn={
            <span className="app-card-thumb grid place-items-center bg-muted text-faint-foreground">
              <ImageIcon />
            </span>
          }
        />
      )}
      {children}
    </div>
  )
}

export const AppFields = ({ children }: { children?: ReactNode }) => (
  <div className="app-fields">{children}</div>
)
export const AppContext = ({ children }: { children?: ReactNode }) => (
  <div className="app-context">{children}</div>
)

/**
 * Turns seconds into the milliseconds that the formatter is given: "1700000000" becomes
 * 1700000000000. Missing, zero, negative or non-numeric input gives an empty string, since NaN > 0
 * is false, and the line then shows no time.
 */
const timeText = (seconds = ''): string => (Number(seconds) > 0 ? formatDateTime(Number(seconds) * 1000) : '')

interface AppMetaProps {
  href?: string
  icon?: string
  ts?: string
  children?: ReactNode
}

/**
 * Without an accepted address the children still appear, as plain text instead of a link.
 */
export function AppMeta({ href, icon, ts, children }: AppMetaProps) {
  const address = safeHttpsUrl(href)
  const iconAddress = safeHttpsUrl(icon)
  const time = timeText(ts)
  return (
    <div className="app-meta">
      {iconAddress && (
        <OutsidePicture src={iconAddress} alt="" className="size-4 rounded-sm" standIn={<Globe />} />
      )}
      {address ? <OutsideLink href={address}>{children}</OutsideLink> : <span>{children}</span>}
      {time && <span>· {time}</span>}
    </div>
  )
}
