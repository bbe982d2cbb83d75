import { type ReactNode, useState } from 'react'
import { cn } from '@/ui/cn'
import { triggerKind } from './trigger-kinds'

interface StepTileProps {
  /** Shown on white as soon as it has loaded; the icon stands in for it otherwise. */
  logoUrl?: string | undefined
  /** Classes for the icon's tile. */
  accent: string
  children: ReactNode
}

/** The square at the head of a card. */
export function StepTile({ logoUrl, accent, children }: StepTileProps) {
  const [failedUrl, setFailedUrl] = useState<string>()
  const tile = 'grid size-8 shrink-0 place-items-center rounded-[9px]'
  if (logoUrl && logoUrl !== failedUrl)
    return (
      <span className={cn(tile, 'bg-white ring-1 ring-border')}>
        <img
          src={logoUrl}
          alt=""
          draggable={false}
          className="size-5 object-contain"
          onError={() => setFailedUrl(logoUrl)}
        />
      </span>
    )
  return <span className={cn(tile, accent)}>{children}</span>
}

interface TriggerKindIconProps {
  type: string | undefined
  logoUrl?: string | undefined
}

/** The tile of what starts a flow. Events of apps have the logo of their app. */
export function TriggerKindIcon({ type, logoUrl }: TriggerKindIconProps) {
  const { icon: Icon, accent, offer } = triggerKind(type)
  return (
    <StepTile logoUrl={offer ? undefined : logoUrl} accent={accent}>
      <Icon />
    </StepTile>
  )
}
