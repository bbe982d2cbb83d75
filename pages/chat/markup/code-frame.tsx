import { Check, Copy } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import { useLatest } from '@/core/use-latest'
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

interface CodeHeaderProps extends Pick<CodeFrameProps, 'label' | 'actions'> {
  source: () => string
}

const CodeHeader = memo(({ label, source, actions }: CodeHeaderProps) => {
  const [copied, copy] = useCopied()
  return (
    <div className="flex h-8 items-center gap-1 border-b border-border pr-1.5 pl-3">
      <span className="min-w-0 flex-1 truncate font-mono text-xs text-muted-foreground">{label}</span>
      {actions}
      <button type="button" className={codeActionClass} onClick={() => copy(source())}>
        {copied ? <Check /> : <Copy />}
        {copied ? 'Copied' : 'Copy'}
      </button>
    </div>
  )
})

/** A block of source with its name and a button that copies it. */
export function CodeFrame({ label, source, actions, className = '', children }: CodeFrameProps) {
  const latestSource = useLatest(source)
  return (
    <div
      className={`code-frame ${className}`}
      data-language={label}
      // Whoever copies a drawing along with the text around it gets what it was drawn from.
      data-source={label === 'mermaid' ? source : undefined}
    >
      <CodeHeader label={label} source={latestSource} actions={actions} />
      {children}
    </div>
  )
}
