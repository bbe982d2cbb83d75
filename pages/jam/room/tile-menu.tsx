import type { ReactNode } from 'react'
import { ActionsMenu, MenuItem } from '@/ui/menu'

interface JamTileMenuProps {
  items: readonly { label: string; icon: ReactNode; onClick: () => void }[]
}

/** Shows when the pointer or the focus is on its tile. */
export const JamTileMenu = ({ items }: JamTileMenuProps) => (
  <ActionsMenu label="Tile options" className={tileButtonClass} tooltip="Tile options">
    {items.map(({ label, icon, onClick }) => (
      <MenuItem key={label} icon={icon} onSelect={onClick}>
        {label}
      </MenuItem>
    ))}
  </ActionsMenu>
)

/** A button in the corner of a tile, over any picture. */
export const tileButtonClass =
  'absolute top-2 right-2 z-10 bg-black/55 text-white not-aria-disabled:hover:bg-black/75 not-aria-disabled:hover:text-white opacity-0 transition-opacity group-hover/tile:opacity-100 focus-visible:opacity-100 data-[state=open]:bg-black/75 data-[state=open]:text-white data-[state=open]:opacity-100'
