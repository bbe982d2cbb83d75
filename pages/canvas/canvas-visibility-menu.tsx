/*
 * Offers a menu for who can open a canvas, behind a button whose icon and label show the present
 * setting. It holds no state: the value comes in from the parent, and a choice goes out through
 * onChange.
 */
import { Globe, Lock, type LucideIcon, Users } from 'lucide-react'
import type { Canvas } from '@/core/records'
import { IconButton } from '@/ui/icon-button'
import { Menu, MenuChoice, MenuChoices, MenuLabel } from '@/ui/menu'

/**
 * Taken from the record, so an option with a value that the record doesn't allow fails type
 * checking.
 */
type Visibility = Canvas['visibility']

const CANVAS_VISIBILITY_OPTIONS: readonly { value: Visibility; label: string; Icon: LucideIcon }[] = [
  { value: 'private', label: 'Only me', Icon: Lock },
  { value: 'project', label: 'Project members', Icon: Users },
  { value: 'workspace', label: 'Everyone in workspace', Icon: Globe },
]

interface CanvasVisibilityMenuProps {
  value: Visibility
  /**
   * Without a project the choice for its members is left out.
   */
  hasProject: boolean
  disabled: boolean
  onChange: (visibility: Visibility) => void
}

/**
 * The button looks its option up in the full list, not the filtered one, so “project” keeps its
 * label and icon even when the menu doesn't offer it.
 */
export function CanvasVisibilityMenu({ value, hasProject, disabled, onChange }: CanvasVisibilityMenuProps) {
  // One that nobody here knows must not pass for a private one.
  const { label, Icon } = CANVAS_VISIBILITY_OPTIONS.find((option) => option.value === value) ?? {
    label: value,
    Icon: Globe,
  }
  return (
    <Menu
      align="end"
      trigger={
        <IconButton label={`Who can open this canvas: ${label}`} disabled={disabled}>
          <Icon />
        </IconButton>
      }
    >
      <MenuLabel>Who can open this canvas</MenuLabel>
      <MenuChoices value={value} onValueChange={(next) => onChange(next as Visibility)}>
        {CANVAS_VISIBILITY_OPTIONS.filter((option) => hasProject || option.value !== 'project').map(
          ({ value, label, Icon }) => (
            <MenuChoice key={value} value={value}>
              <span className="flex items-center gap-2">
                <Icon className="text-muted-foreground" />
                {label}
              </span>
            </MenuChoice>
          ),
        )}
      </MenuChoices>
    </Menu>
  )
}
