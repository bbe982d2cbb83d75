/*
 * Edits the branches that a router compares one value against. The cases are read from the step's
 * config on each render, and an edit writes the whole list back with one entry added, replaced or
 * taken out. Operators and operands are written as they change, while a branch name is held in its
 * own input until that loses focus.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { textValue } from '@/core/json-record'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { Select, SelectItems } from '@/ui/select'
import { writeText } from '../inputs/json-text'
import { TemplateInput } from '../inputs/template-input'
import { routerCases } from '../steps/kinds/router'
import { PanelNote, PanelSection, type StepPanelProps, TemplateField, useStepConfig } from './panel-parts'

/**
 * The choices of the operator menu. A branch without a stored operator is shown with '=='.
 */
const ROUTER_OPERATORS = ['==', '!=', 'contains', 'starts_with', 'ends_with', '>', '<', '>=', '<=']

/**
 * Branches are addressed by their place in the list, as names may repeat. The last remaining
 * branch can't be removed, so editing here doesn't leave a router without cases. An operator that
 * is shown by default isn't written until somebody picks one.
 */
export function RouterConfigPanel({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  const cases = routerCases(config)
  // Merges the changes over the case at this place, so its other keys stay as they are. The list
  // is copied, not changed in place, and the other cases are passed on as the same objects.
  const changeCase = (place: number, changes: Record<string, string>) =>
    change({ cases: cases.map((one, at) => (at === place ? { ...one, ...changes } : one)) })
  return (
    <>
      <PanelNote>Match a value against branches; Otherwise runs when none match.</PanelNote>
      <TemplateField
        node={node}
        name="value"
        label="Value to match"
        placeholder="{{ steps.n1.output.category }}"
      />
      <PanelSection
        title="Branches"
        aside={
          <Button
            variant="ghost"
            size="sm"
            icon={<Plus />}
            onClick={() =>
              change({
                cases: [...cases, { name: `Branch ${cases.length + 1}`, operator: '==', operand: '' }],
              })
            }
          >
            Add branch
          </Button>
        }
      >
        {cases.map((branch, place) => (
          // By its place: two branches may have the same name.
          <div key={place} className="flex flex-col gap-2 rounded-lg border border-border p-2.5">
            <div className="flex items-center gap-1">
              <div className="min-w-0 flex-1">
                <BranchNameInput
                  value={writeText(branch.name)}
                  placeholder={`Branch ${place + 1}`}
                  onCommit={(name) => changeCase(place, { name })}
                />
              </div>
              <IconButton
                label="Remove branch"
                disabled={cases.length <= 1}
                onClick={() => change({ cases: cases.toSpliced(place, 1) })}
              >
                <Trash2 />
              </IconButton>
            </div>
            <div className="flex items-center gap-2">
              <div className="w-28 shrink-0">
                <Select
                  label="Operator"
                  value={writeText(branch.operator) || '=='}
                  onValueChange={(operator) => changeCase(place, { operator })}
                >
                  <SelectItems of={ROUTER_OPERATORS} />
                </Select>
              </div>
              <div className="min-w-0 flex-1">
                <TemplateInput
                  label="Operand"
                  nodeId={node.id}
                  value={writeText(branch.operand)}
                  onChange={(operand) => changeCase(place, { operand })}
                  placeholder="operand"
                  compact
                />
              </div>
            </div>
          </div>
        ))}
        <p className="rounded-lg border border-dashed border-border-strong px-3 py-2.5 text-sm text-muted-foreground">
          Otherwise — runs when no branch matches
        </p>
      </PanelSection>
    </>
  )
}

interface BranchNameInputProps {
  /**
   * The stored name, which the field shows whenever nothing is being typed.
   */
  value: string
  placeholder: string
  /**
   * Called on leaving the field, and just for a name that isn't empty and differs from the stored
   * one.
   */
  onCommit: (name: string) => void
}

/** The edges of a branch go by its name, so it changes only once it is complete. */
function BranchNameInput({ value, placeholder, onCommit }: BranchNameInputProps) {
  // Holds the text together with the name it was typed over. If somebody types "Refunds" over
  // "Branch 1" and the stored name becomes "Billing" meanwhile, over no longer equals value, so
  // the field shows "Billing" and the typed text is passed over.
  const [typed, setTyped] = useState<{ text: string; over: string }>()
  return (
    <Input
      aria-label="Branch name"
      value={typed?.over === value ? typed.text : value}
      placeholder={placeholder}
      onChange={({ target }) => setTyped({ text: target.value, over: value })}
      onKeyDown={({ key, nativeEvent, currentTarget }) =>
        key === 'Enter' && !nativeEvent.isComposing && currentTarget.blur()
      }
      onBlur={({ target }) => {
        // Enter also ends up here, since it merely blurs the field; that way a name is committed
        // in one place. Enter that confirms a composed character doesn't count.
        const name = textValue(target.value)
        // From here on the field shows the stored name again. A name that was emptied thus falls
        // back to the old one instead of being written.
        setTyped(undefined)
        // Leaving the field without a change writes nothing to the config.
        if (name && name !== value) onCommit(name)
      }}
    />
  )
}
