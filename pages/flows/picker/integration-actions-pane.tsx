import { useState } from 'react'
import type { ReadState } from '@/core/query/read-state'
import { IntegrationLogo } from '@/integrations/integration-logo'
import { cn } from '@/ui/cn'
import { LoadedList } from '@/ui/loaded-list'
import type { StepTemplate, StepTemplateGroup } from './step-templates'

interface IntegrationActionsPaneProps {
  /** The read that gives the groups. */
  query: ReadState
  groups: readonly StepTemplateGroup[]
  onPick: (template: StepTemplate) => void
}

const row = 'w-full rounded-lg px-2 text-left text-sm transition-colors hover:bg-hover'

/** Connected apps at the left, what the chosen one can do at the right. */
export function IntegrationActionsPane({ query, groups, onPick }: IntegrationActionsPaneProps) {
  const [chosenKey, setChosenKey] = useState<string>()
  const chosen = groups.find(({ key }) => key === chosenKey) ?? groups[0]
  if (!chosen)
    return (
      <LoadedList
        query={query}
        name="integrations"
        items={groups}
        className="size-full border-0"
        empty={
          <p className="grid size-full place-items-center p-6 text-center text-sm text-muted-foreground">
            No connected integrations. Connect one in Integrations first.
          </p>
        }
      />
    )
  return (
    <div className="flex size-full min-h-0 border-t border-border">
      <ul aria-label="Connected apps" className="w-44 shrink-0 overflow-y-auto border-r border-border p-2">
        {groups.map(({ key, label, logoUrl }) => (
          <li key={key}>
            <button
              type="button"
              title={label}
              aria-pressed={key === chosen.key}
              onClick={() => setChosenKey(key)}
              className={cn(row, 'flex h-8 items-center gap-1.5 px-1 aria-pressed:bg-selected')}
            >
              <IntegrationLogo src={logoUrl} size="xs" />
              <span className="truncate">{label}</span>
            </button>
          </li>
        ))}
      </ul>
      <ul aria-label={chosen.label} className="min-w-0 flex-1 overflow-y-auto p-2">
        {chosen.actions.length === 0 && (
          <li className="p-2 text-sm text-muted-foreground">
            {chosen.unavailable || 'No actions available.'}
          </li>
        )}
        {chosen.actions.map((template) => (
          <li key={template.key}>
            <button
              type="button"
              title={template.label}
              onClick={() => onPick(template)}
              className={cn(row, 'py-1.5')}
            >
              <span className="block truncate font-medium">{template.label}</span>
              {template.description && (
                <span className="line-clamp-2 text-xs text-muted-foreground">{template.description}</span>
              )}
            </button>
          </li>
        ))}
      </ul>
    </div>
  )
}
