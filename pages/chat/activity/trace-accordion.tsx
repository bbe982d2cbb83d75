/** Rows of a trace that open: compact, without frames, each with a small chevron. */
import { ChevronRight } from 'lucide-react'
import { Accordion } from 'radix-ui'
import type { ComponentProps, ReactNode } from 'react'
import { cn } from '@/ui/cn'
import './trace-accordion.css'

/**
 * className comes after the spread, so one passed by a caller is replaced, not merged. The same
 * holds for the item below.
 */
export const TraceAccordion = (props: ComponentProps<typeof Accordion.Root>) => (
  <Accordion.Root {...props} className="flex min-w-0 flex-col" />
)

export const TraceAccordionItem = (props: ComponentProps<typeof Accordion.Item>) => (
  <Accordion.Item {...props} className="min-w-0" />
)

interface TraceAccordionTriggerProps extends ComponentProps<typeof Accordion.Trigger> {
  chevronPosition?: 'left' | 'right'
  hideChevron?: boolean
}

/**
 * Here className is taken out of the props and merged after the base classes, so callers can add
 * to the style of the trigger.
 */
export function TraceAccordionTrigger({
  chevronPosition = 'right',
  hideChevron = false,
  className,
  children,
  ...props
}: TraceAccordionTriggerProps) {
  // The chevron turns by the data-state that Radix sets on the trigger, which it reads through the
  // group class there. Without that class it would stay still.
  const chevron = !hideChevron && (
    <ChevronRight
      aria-hidden
      className="size-3.5 text-faint-foreground transition-transform group-data-[state=open]:rotate-90"
    />
  )
  // asChild puts the header's props on the div, so no heading element is rendered around each row.
  return (
    <Accordion.Header asChild>
      <div className="flex min-w-0">
        <Accordion.Trigger
          {...props}
          className={cn(
            'group flex min-w-0 items-center gap-1.5 rounded-md py-1 text-left text-sm text-muted-foreground',
            'enabled:hover:text-foreground',
            className,
          )}
        >
          {chevronPosition === 'left' && chevron}
          {children}
          {chevronPosition === 'right' && chevron}
        </Accordion.Trigger>
      </div>
    </Accordion.Header>
  )
}

interface TraceAccordionContentProps {
  /** For a body that grows while it is open: it takes its place at once. */
  autoHeight?: boolean
  children: ReactNode
}

/**
 * The trace-content class and the hidden overflow go together and are both left out for
 * autoHeight, so a growing body isn't clipped.
 */
export const TraceAccordionContent = ({ autoHeight = false, children }: TraceAccordionContentProps) => (
  <Accordion.Content className={autoHeight ? 'min-w-0' : 'trace-content min-w-0 overflow-hidden'}>
    <div className="pb-1.5 pl-5">{children}</div>
  </Accordion.Content>
)
