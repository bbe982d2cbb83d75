/*
 * Fills a side panel's place with a placeholder, putting its title and close button through
 * SidePanelPortal and PanelToCome in the aside. It keeps no state, so closing is up to onClose.
 */
import { X } from 'lucide-react'
import { IconButton } from '@/ui/icon-button'
import { PanelToCome } from '@/ui/page-to-come'
import { headerTitleClass } from '@/ui/text-styles'
import { SidePanelPortal } from './layout-slots'

/**
 * The aside and SidePanelPortal both get this number, so their widths can't drift apart.
 */
const WIDTH = 360

/** Stands at the place of a panel that the application does not have yet. */
export function QuietPanel({ name, onClose }: { name: string; onClose: () => void }) {
  return (
    <aside aria-label={name} style={{ width: WIDTH }} className="flex shrink-0 border-l bg-background">
      <SidePanelPortal width={WIDTH}>
        <div className="flex flex-1 items-center justify-between pr-2 pl-4">
          <h2 className={headerTitleClass}>{name}</h2>
          <IconButton label={`Close ${name.toLowerCase()}`} onClick={onClose}>
            <X />
          </IconButton>
        </div>
      </SidePanelPortal>
      <PanelToCome name={name} />
    </aside>
  )
}
