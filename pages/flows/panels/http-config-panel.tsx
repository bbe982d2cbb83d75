import { Plus, Trash2 } from 'lucide-react'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input, TextArea } from '@/ui/input'
import { Select, SelectItems } from '@/ui/select'
import { readJson, writeText } from '../inputs/json-text'
import { TemplateInput } from '../inputs/template-input'
import { useTypedText } from '../inputs/use-typed-text'
import {
  Code,
  PanelForm,
  PanelNote,
  PanelSection,
  StepOutputs,
  type StepPanelProps,
  TemplateField,
  TimeoutField,
  useStepConfig,
} from './panel-parts'
import { useHeaderRows } from './use-header-rows'

const HTTP_METHODS = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE', 'HEAD']

const readBody = (text: string): unknown => (text.trim() === '' ? '' : readJson(text))

export function HttpConfigPanel({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  const body = useTypedText(config.body, (stored) => writeText(stored, 2), readBody)
  return (
    <PanelForm>
      <PanelNote>
        Call any URL. Use <Code>{'{{ secrets.KEY }}'}</Code> for credentials and <Code>{'{{ steps… }}'}</Code>{' '}
        for prior outputs.
      </PanelNote>
      <div className="flex gap-3">
        <Field label="Method" className="w-24 shrink-0">
          <Select
            value={writeText(config.method).toUpperCase() || 'GET'}
            onValueChange={(method) => change({ method })}
          >
            <SelectItems of={HTTP_METHODS} />
          </Select>
        </Field>
        <TemplateField
          node={node}
          name="url"
          label="URL"
          placeholder="https://api.example.com/items"
          className="min-w-0 flex-1"
        />
      </div>
      <Headers node={node} />
      <PanelSection>
        <Field
          label="Body"
          hint="JSON is parsed when valid; otherwise sent as text. Templates work in string values."
        >
          <TextArea
            value={body.text}
            onChange={({ target }) => change({ body: body.type(target.value) })}
            onBlur={body.tidy}
            placeholder={'{"key": "{{ steps.n1.output.id }}"} or plain text'}
            spellCheck={false}
            className="min-h-28 font-mono text-sm"
          />
        </Field>
        <TimeoutField node={node} usual={30} most={600} />
      </PanelSection>
      <StepOutputs node={node} />
    </PanelForm>
  )
}

function Headers({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  const { rows, add, remove, setValue, typeName, settle } = useHeaderRows(config.headers, (headers) =>
    change({ headers }),
  )
  return (
    <PanelSection
      title="Headers"
      aside={
        <Button variant="ghost" size="sm" icon={<Plus />} onClick={add}>
          Add
        </Button>
      }
    >
      {rows.length === 0 && <PanelNote>No headers. Add Authorization, Content-Type, etc.</PanelNote>}
      {rows.map(({ id, name, value }) => (
        <div key={id} className="flex items-start gap-1">
          <div className="w-2/5 shrink-0">
            <Input
              aria-label="Header name"
              value={name}
              placeholder="Header name"
              spellCheck={false}
              onChange={({ target }) => typeName(id, target.value)}
              onBlur={settle}
              onKeyDown={({ key }) => key === 'Enter' && settle()}
              className="font-mono text-sm"
            />
          </div>
          <div className="min-w-0 flex-1">
            <TemplateInput
              label={`Value of ${name.trim() || 'the header'}`}
              nodeId={node.id}
              value={value}
              onChange={(next) => setValue(id, next)}
              placeholder="value"
            />
          </div>
          <IconButton label="Remove header" size="lg" onClick={() => remove(id)}>
            <Trash2 />
          </IconButton>
        </div>
      ))}
    </PanelSection>
  )
}
