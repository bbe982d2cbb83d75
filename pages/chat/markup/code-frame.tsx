import { Check, Copy } from 'lucide-react'
import type { ReactNode } from 'react'
import { useCopied } from '@/ui/use-copied'

interface CodeFrameProps {
  label: string
  /** What the button copies. */
  source: string
  /** Beside the copy button. */
  actions?: ReactNode
  className?: string
  children: ReactNode
}

export const codeActionClass =
  'inline-flex h-6 items-center gap-1 rounded px-1.5 text-xs text-muted-foreground hover:bg-hover hover:text-foreground [&_.lucide]:size-3.5'

/** A block of source with its name and a button that copies it. */
export function CodeFrame({ label, source, actions, className = '', children }: CodeFrameProps) {
  const [copied, copy] = useCopied()
  return (
    <div
      className={`code-frame ${className}`}
      data-language={label}
      // Whoever copies a drawing along with the text around it gets what it was drawn from.
      data-source={label === 'mermaid' ? source : undefined}
    >
      <div className="flex h-8 items-center gap-1 border-b border-border pr-1.5 pl-3">
        <span className="min-w-0 flex-1 truncate font-mono text-xs text-muted-foreground">{label}</span>
        {actions}
        <button type="button" className={codeActionClass} onClick={() => copy(source)}>
          {copied ? <Check /> : <Copy />}
          {copied ? 'Copied' : 'Copy'}
        </button>
      </div>
      {children}
    </div>
  )
}
