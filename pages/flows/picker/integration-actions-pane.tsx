/*
 * Lists the actions of one connected app at a time and hands the clicked template to the caller.
 * The browser component gets the groups and the chosen key, and calls the render function with the
 * group whose actions are to be drawn. Nothing is built here: `onPick` receives the template
 * itself.
 */
import { useState } from 'react'
import type { ReadState } from '@/core/query/read-state'
import { ConnectedAppBrowser, OfferRow, OfferRows } from '../triggers/offers'
import type { StepTemplate, StepTemplateGroup } from './step-templates'

interface IntegrationActionsPaneProps {
  /** The read that gives the groups. */
  query: ReadState
  groups: readonly StepTemplateGroup[]
  onPick: (template: StepTemplate) => void
}

export function IntegrationActionsPane({ query, groups, onPick }: IntegrationActionsPaneProps) {
  // Undefined until the user chooses an app. The key is held in this component, so it is forgotten
  // when the pane unmounts, as when the picker changes to another tab.
  const [chosenKey, setChosenKey] = useState<string>()
  return (
    <ConnectedAppBrowser query={query} apps={groups} chosenKey={chosenKey} onChoose={setChosenKey}>
      {({ label, actions, unavailable }) => (
        <div className="min-w-0 flex-1 overflow-y-auto">
          {actions.length > 0 ? (
            <OfferRows label={label}>
              {actions.map((template) => (
                <OfferRow
                  key={template.key}
                  label={template.label}
                  description={template.description}
                  onClick={() => onPick(template)}
                />
              ))}
            </OfferRows>
          ) : (
            <p className="p-4 text-sm text-muted-foreground">{unavailable || 'No actions available.'}</p>
          )}
        </div>
      )}
    </ConnectedAppBrowser>
  )
}
