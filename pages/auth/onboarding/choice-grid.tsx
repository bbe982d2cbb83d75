import { ToggleGroup } from 'radix-ui'
import type { KeyboardEvent, ReactNode } from 'react'
import { cn } from '@/ui/cn'

interface ChoiceGridProps {
  label: string
  choices: readonly { id: string; title: string; icon?: ReactNode }[]
  chosen: readonly string[]
  /** In the order in which the user chose. */
  onChange: (chosen: string[]) => void
}

/** Up and down stay in the column. */
function moveInColumn({ key, target, currentTarget }: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowUp: -1, ArrowDown: 1 }[key]
  if (!step) return
  const choices = [...currentTarget.children] as HTMLElement[]
  const columns = choices.filter(({ offsetTop }) => offsetTop === choices[0]!.offsetTop).length
  choices[choices.indexOf(target as HTMLElement) + step * columns]?.focus()
}

/** Answers side by side. One stop of the Tab key; the arrows go from answer to answer. */
export const ChoiceGrid = ({ label, choices, chosen, onChange }: ChoiceGridProps) => (
  <ToggleGroup.Root
    type="multiple"
    orientation="horizontal"
    onKeyDown={moveInColumn}
    aria-label={label}
    value={[...chosen]}
    onValueChange={onChange}
    className="grid gap-2 sm:grid-cols-2"
  >
    {choices.map(({ id, title, icon }) => (
      <ToggleGroup.Item
        key={id}
        value={id}
        className={cn(
          'flex min-h-11 items-center gap-3 rounded-lg border border-border-strong px-3.5 text-left font-medium transition-colors select-none hover:bg-hover',
          'data-[state=on]:border-primary data-[state=on]:bg-primary data-[state=on]:text-primary-foreground',
        )}
      >
        {icon}
        {title}
      </ToggleGroup.Item>
    ))}
  </ToggleGroup.Root>
)
