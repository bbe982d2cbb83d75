/*
 * Gives the tabs of Radix the look of the kit and leaves keys, focus and roles to them. The caller
 * holds the choice: a press on a `Tab` reaches `onValueChange` through the root, and the `value`
 * that comes back decides which tab looks active and which panel shows. A tab and its panel belong
 * together by equal `value` strings, and both must stand within `Tabs`.
 */
import { Tabs as Primitive } from 'radix-ui'
import type { ComponentProps, ReactNode } from 'react'
import { cn } from './cn'

/**
 * Radix's own handler takes any string, so it is omitted and declared anew with the caller's union
 * of values.
 */
interface TabsProps<Value extends string> extends Omit<
  ComponentProps<typeof Primitive.Root>,
  'onValueChange'
> {
  value: Value
  onValueChange: (value: Value) => void
}

/** Holds a `TabList` and one `TabPanel` for each of its tabs. */
export function Tabs<Value extends string>({ onValueChange, className, ...props }: TabsProps<Value>) {
  // The cast is not checked at run time: `next` is the `value` of the pressed `Tab`, which
  // therefore has to be a member of `Value`.
  return (
    <Primitive.Root
      {...props}
      onValueChange={(next) => onValueChange(next as Value)}
      className={cn('flex min-h-0 flex-col', className)}
    />
  )
}

export function TabList({
  label,
  className,
  children,
}: {
  label: string
  className?: string
  children: ReactNode
}) {
  return (
    <Primitive.List aria-label={label} className={cn('flex items-center gap-1', className)}>
      {children}
    </Primitive.List>
  )
}

export function Tab({
  value,
  disabled,
  title,
  className,
  children,
}: {
  value: string
  title?: string | undefined
  disabled?: boolean
  className?: string
  children: ReactNode
}) {
  return (
    <Primitive.Trigger
      value={value}
      disabled={disabled}
      title={title}
      className={cn(
        'flex h-7 items-center gap-1.5 rounded-lg px-2.5 text-sm font-medium whitespace-nowrap text-muted-foreground',
        'transition-colors hover:text-foreground disabled:opacity-50',
        'data-[state=active]:bg-selected data-[state=active]:text-foreground',
        className,
      )}
    >
      {children}
    </Primitive.Trigger>
  )
}

/** It may fill its place to the edges, so the frame that shows its focus lies inside. */
export const TabPanel = ({ className, ...props }: ComponentProps<typeof Primitive.Content>) => (
  <Primitive.Content {...props} className={cn('min-h-0 flex-1 focus-visible:-outline-offset-2', className)} />
)
