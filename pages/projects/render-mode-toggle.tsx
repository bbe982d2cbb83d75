/*
 * Offers one button that switches a text between its drawn and its raw form. It keeps no state:
 * the icon stands for the current `mode`, while the label and the click are about the other one.
 */
import { CodeXml, Eye } from 'lucide-react'
import { IconButton } from '@/ui/icon-button'

export type RenderMode = 'rendered' | 'raw'

interface RenderModeToggleProps {
  mode: RenderMode
  onChange: (mode: RenderMode) => void
}

/** Shows how a text is drawn, and offers the other way. */
export function RenderModeToggle({ mode, onChange }: RenderModeToggleProps) {
  const isDrawn = mode === 'rendered'
  return (
    <IconButton
      label={isDrawn ? 'Switch to Code view' : 'Switch to Preview view'}
      onClick={() => onChange(isDrawn ? 'raw' : 'rendered')}
    >
      {isDrawn ? <Eye /> : <CodeXml />}
    </IconButton>
  )
}
