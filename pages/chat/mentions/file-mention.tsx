/*
 * Turns a mentioned path into a button that opens the file through the surrounding conversation.
 * Where that place offers no openFile the mention stays plain text; otherwise an SVG becomes an
 * icon chip and other files a MentionButton.
 */
import { FileText } from 'lucide-react'
import type { ReactNode } from 'react'
import { fileExtension } from '@/core/file-types'
import { shownFileName } from '@/core/markup/shown-file-name'
import { linkChipClass } from '@/ui/text-styles'
import { useConversationPlace } from '../place/conversation-place'
import { MentionButton } from './mention-elements'

export function FileMention({ path, label }: { path: string; label: ReactNode }) {
  const { openFile } = useConversationPlace()
  if (!openFile) return <span title={path}>{label || `@${path}`}</span>
  // Opens the path exactly as it was given; shownPath serves only for display and the extension
  // test.
  const open = () => openFile(path)
  const shownPath = shownFileName(path).replace(/^\/+/, '')
  // The chip shows what follows the last slash: "img/logo.svg" gives "logo.svg". Without a slash
  // lastIndexOf returns -1, so the slice starts at 0 and keeps the whole name.
  if (fileExtension(shownPath) === 'svg') {
    return (
      <button type="button" title={`Preview ${shownPath}`} onClick={open} className={linkChipClass}>
        <FileText className="size-3.5" />
        <span className="truncate">{shownPath.slice(shownPath.lastIndexOf('/') + 1)}</span>
      </button>
    )
  }
  return (
    <MentionButton title={shownPath} onClick={open}>
      {label || `@${shownPath || path}`}
    </MentionButton>
  )
}
