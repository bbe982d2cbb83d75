/*
 * Edits an HTTP step: method, URL, headers, body and timeout. Body and headers each have a typed
 * form next to the stored one, held by `useTypedText`: `type` takes what was typed and returns
 * what to store, and `tidy` is called once the user is done. This lets half-finished input stay on
 * screen although the config cannot express it. Headers are edited as rows but stored as a record
 * of names and values.
 */
import { Plus, Trash2 } from 'lucide-react'
import { isRecord } from '@/core/json-record'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { TextArea } from '@/ui/input'
import { Select, SelectItems } from '@/ui/select'
import { readJson, writeText } from '../inputs/json-text'
import { KeyInput, useRowKeys } from '../inputs/key-input'
import { TemplateInput } from '../inputs/template-input'
import { useTypedText } from '../inputs/use-typed-text'
import {
  Code,
  PanelNote,
  PanelSection,
  type StepPanelProps,
  TemplateField,
  TimeoutField,
  useStepConfig,
} from './panel-parts'

/**
 * The stored method is upper-cased before it is matched with these, so `post` selects POST. An
 * empty one shows as GET, without being written.
 */
const HTTP_METHODS = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE', 'HEAD']

/**
 * A blank body, be it only spaces or line breaks, is stored as an empty string and never reaches
 * the JSON reader.
 */
const readBody = (text: string): unknown => (text.trim() === '' ? '' : readJson(text))

export function HttpConfigPanel({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  // A stored body that is not text is written out as JSON for editing, with an indent of 2.
  const body = useTypedText(config.body, (stored) => writeText(stored, 2), readBody)
  return (
    <>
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
    </>
  )
}

/**
 * A pair and not an object entry, since rows under edit may have an empty name or share one, which
 * a record cannot hold.
 */
type Header = readonly [name: string, value: string]

/**
 * Anything that is not a record gives no rows, and values of other kinds are turned into text.
 */
const rowsOf = (stored: unknown): Header[] =>
  Object.entries(isRecord(stored) ? stored : {}).map(([name, value]) => [name, writeText(value)])

/** A row without a name is left out; of two with the same name the later one holds. */
const headersOf = (rows: readonly Header[]): Record<string, string> =>
  Object.fromEntries(rows.filter(([name]) => name !== ''))

function Headers({ node }: StepPanelProps) {
  const [config, change] = useStepConfig(node)
  // Rows are what the user sees, the record is what is stored. Rows `A: 1`, an unnamed `x` and `A:
  // 2` are stored as `{ A: '2' }`, while all three stay on screen. The stored headers pass through
  // both conversions first, so that they arrive as a plain record of strings.
  const { text: rows, type, tidy } = useTypedText(headersOf(rowsOf(config.headers)), rowsOf, headersOf)
  const { keyOf, onMoved } = useRowKeys()
  // Used for edits and removals. Adding a row calls `type` alone, because a row without a name
  // would not change what is stored.
  const write = (next: Header[]) => change({ headers: type(next) })
  return (
    <PanelSection
      title="Headers"
      aside={
        <Button variant="ghost" size="sm" icon={<Plus />} onClick={() => type([...rows, ['', '']])}>
          Add
        </Button>
      }
    >
      {rows.length === 0 && <PanelNote>No headers. Add Authorization, Content-Type, etc.</PanelNote>}
      {rows.map(([name, value], place) => (
        <div key={keyOf(place)} className="flex items-start gap-1">
          <div className="w-2/5 shrink-0">
            <KeyInput
              label="Header name"
              placeholder="Header name"
              name={name}
              others={rows.toSpliced(place, 1).map(([other]) => other)}
              onChange={(typed) => write(rows.with(place, [typed.trim(), value]))}
              onMoved={() => {
                // A finished move of the name settles both sides: the typed rows here, and the row
                // keys in the next call.
                tidy()
                onMoved()
              }}
            />
          </div>
          <div className="min-w-0 flex-1">
            <TemplateInput
              label={`Value of ${name || 'the header'}`}
              nodeId={node.id}
              value={value}
              onChange={(next) => write(rows.with(place, [name, next]))}
              placeholder="value"
            />
          </div>
          <IconButton label="Remove header" size="lg" onClick={() => write(rows.toSpliced(place, 1))}>
            <Trash2 />
          </IconButton>
        </div>
      ))}
    </PanelSection>
  )
}
