/*
 * Buttons that copy a text and show for a while that they did, and a box that shows a text with
 * such a button. Each button has its own `useCopied`, so a press changes the look of that button
 * alone. While the flag is set, icon and accessible name change together, so that screen readers
 * get the same answer as the eye.
 */
import { Check, Copy } from 'lucide-react'
import type { ComponentProps } from 'react'
import { Button } from './button'
import { IconButton } from './icon-button'
import { useCopied } from './use-copied'

interface CopyButtonProps extends Pick<ComponentProps<typeof Button>, 'variant' | 'size' | 'className'> {
  value: string
  /** What is copied, for screen readers. */
  label: string
}

export function CopyButton({ value, label, ...look }: CopyButtonProps) {
  const [isCopied, copy] = useCopied()
  return (
    <Button
      {...look}
      icon={isCopied ? <Check /> : <Copy />}
      aria-label={isCopied ? 'Copied' : `Copy ${label}`}
      onClick={() => copy(value)}
    >
      {isCopied ? 'Copied' : 'Copy'}
    </Button>
  )
}

interface CopyIconButtonProps extends Pick<
  ComponentProps<typeof IconButton>,
  'label' | 'size' | 'tooltipSide' | 'className'
> {
  /**
   * Called at the press and not while rendering, so a text that is costly to build or still
   * changing is read when it is needed.
   */
  text: () => string
}

export function CopyIconButton({ text, label, ...look }: CopyIconButtonProps) {
  const [isCopied, copy] = useCopied()
  return (
    <IconButton {...look} label={isCopied ? 'Copied' : label} onClick={() => copy(text())}>
      {isCopied ? <Check className="text-success" /> : <Copy />}
    </IconButton>
  )
}

/** A text to put somewhere else, such as a command. */
export const CopySnippet = ({ label, value }: { label: string; value: string }) => (
  <div className="flex items-start gap-2 rounded-lg border border-border bg-surface-sunken p-2">
    <pre
      aria-label={label}
      className="min-w-0 flex-1 py-1 font-mono text-sm wrap-anywhere whitespace-pre-wrap select-all"
    >
      {value}
    </pre>
    <CopyButton size="sm" variant="ghost" label={label} value={value} />
  </div>
)
