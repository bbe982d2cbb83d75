/*
 * Draws a file path as a button in one of two looks: an SVG gets an icon chip with its bare file
 * name, anything else a text link. What a click does is left to the caller.
 */
import { FileText } from 'lucide-react'
import type { ReactNode } from 'react'
import { fileExtension } from '@/core/file-types'
import { linkChipClass, mentionLinkClass } from '@/ui/text-styles'

interface FileMentionChipProps {
  filePath: string
  label?: ReactNode
  onClick: () => void
}

export function FileMentionChip({ filePath, label, onClick }: FileMentionChipProps) {
  // A path of slashes alone becomes empty here, which is why the text of the link falls back to
  // filePath.
  const path = filePath.replace(/^\/+/, '')
  if (fileExtension(path) === 'svg') {
    return (
      <button type="button" title={`Preview ${path}`} onClick={onClick} className={linkChipClass}>
        <FileText className="size-3.5" />
        <span className="truncate">{path.slice(path.lastIndexOf('/') + 1)}</span>
      </button>
    )
  }
  return (
    <button type="button" title={path} onClick={onClick} className={`${mentionLinkClass} text-left`}>
      {label || `@${path || filePath}`}
    </button>
  )
}
