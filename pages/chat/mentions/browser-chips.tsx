/** Mentions of the user's browsers and of the pages in them. */
import { Globe, LayoutDashboard } from 'lucide-react'
import type { ReactNode } from 'react'
import { browserTabLabel, parseChromeTabRef, type TabPage } from '@/core/markup/browser-tabs'
import { cn } from '@/ui/cn'
import { aiGradientChipStaticClass, chromeGradientChipClass, mutedChipClass } from '@/ui/text-styles'
import { OutsidePicture } from '../media/outside-picture'
import { CHROME_LOGO_SVG, isUsableFaviconUrl } from './chip-icons'

interface ChipProps {
  title: string
  icon: ReactNode
  label: string
  className: string
}

/**
 * The label may be cut off when space is short; the title gives its text on hover.
 */
const Chip = ({ title, icon, label, className }: ChipProps) => (
  <span title={title} className={`mx-0.5 whitespace-nowrap ${className}`}>
    {icon}
    <span className="truncate">{label}</span>
  </span>
)

interface BrowserTabChipProps {
  payload: TabPage
  label?: string | undefined
  title?: string | undefined
  className?: string | undefined
}

/**
 * A favicon on another host is not requested until the reader has allowed that host, for instance
 * by a picture in a message. Until then the globe stands in, as a button would not fit. A data URL
 * calls no host and shows at once.
 */
export function BrowserTabChip({ payload, label, title, className }: BrowserTabChipProps) {
  const favicon = payload.favicon?.trim() ?? ''
  const globe = <Globe className="size-3 text-muted-foreground" />
  return (
    <Chip
      title={title || payload.url || 'Browser tab'}
      label={label?.trim() || browserTabLabel(payload) || 'Browser tab'}
      icon={
        isUsableFaviconUrl(favicon) ? (
          <OutsidePicture src={favicon} alt="" className="size-3 self-center rounded-xs" standIn={globe} />
        ) : (
          globe
        )
      }
      className={cn(mutedChipClass, className)}
    />
  )
}

export const ChromeLogo = () => (
  // oxlint-disable-next-line react/no-danger -- a drawing of our own
  <span className="shrink-0" dangerouslySetInnerHTML={{ __html: CHROME_LOGO_SVG }} />
)

interface ChromeChipProps {
  label?: string
  title?: string
  className?: string | undefined
}

/**
 * The defaults apply only to what is undefined; an empty label would stay empty.
 */
export const ChromeChip = ({
  label = 'Chrome',
  title = 'Control your Chrome browser',
  className,
}: ChromeChipProps) => (
  <Chip {...{ label, title }} icon={<ChromeLogo />} className={cn(chromeGradientChipClass, className)} />
)

/** `payload` is the value of the mention. */
export function ChromeTabChip({ payload, ...look }: { payload: string; className?: string }) {
  const tab = parseChromeTabRef(payload)
  // A reference may hold nothing but the tab's id: for 7 the chip reads Chrome tab, and its title
  // is Chrome tab 7.
  if (!tab.title && !tab.url) {
    return <ChromeChip {...look} label="Chrome tab" title={`Chrome tab ${tab.tabId}`} />
  }
  // The address goes before the page's title here, because the label already names the page.
  return <BrowserTabChip {...look} payload={tab} title={tab.url || tab.title} />
}

const BUILD_CANVAS_CHIP_TITLE = 'Build an interactive canvas'

export const BuildCanvasChip = () => (
  <Chip
    title={BUILD_CANVAS_CHIP_TITLE}
    label="canvas"
    icon={<LayoutDashboard className="size-3" />}
    className={aiGradientChipStaticClass}
  />
)
