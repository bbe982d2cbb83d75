import { CodeXml, Eye } from 'lucide-react'
import { IconButton } from '@/ui/icon-button'

export type RenderMode = 'rendered' | 'raw'

interface RenderModeToggleProps {
  mode: RenderMode
  onChange: (mode: RenderMode) => void
}

/** Shows how a text is drawn, and offers the other way. */
export function RenderModeToggle({ mode, onChange }: RenderModeToggleProps) {
  return mode === 'rendered' ? (
    <IconButton label="Switch to Code view" onClick={() => onChange('raw')}>
      <Eye />
    </IconButton>
  ) : (
    <IconButton label="Switch to Preview view" onClick={() => onChange('rendered')}>
      <CodeXml />
    </IconButton>
  )
}
