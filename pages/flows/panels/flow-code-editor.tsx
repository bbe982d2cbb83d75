/*
 * Wraps the text editor for the script of a step and adds what the flow knows: completions, hover
 * texts, coloured references and a picker that inserts variables. The component holds the React
 * side, while `assist` hooks into Monaco once, on mount, and returns what must be disposed of on
 * unmount. Since those hooks outlive single renders, they read the variables through a getter and
 * the graph straight from the store. The script itself stays with the caller and comes back
 * through `onChange`.
 */
import { Braces } from 'lucide-react'
import type { editor, IDisposable, languages } from 'monaco-editor/editor/editor.api'
import { useRef, useState } from 'react'
import { useLatest } from '@/core/use-latest'
import { Button } from '@/ui/button'
import type { CodeEditorApi } from '@/ui/editor/code-editor'
import { remScaledPx } from '@/ui/editor/editor-theme'
import { TextEditor } from '@/ui/editor/text-editor'
import { Popover } from '@/ui/popover'
import { useFlowBuilderStore } from '../builder/flow-store'
import {
  type CodeCompletion,
  codeCompletions,
  codeReferenceAt,
  codeReferences,
  describeCodeReference,
} from '../variables/code-completions'
import { useCodeVariables } from '../inputs/use-variables'
import type { FlowVariable } from '../variables/variable-catalog'
import { VariablePicker } from '../variables/variable-picker'
import './flow-code-editor.css'
import { Code } from './panel-parts'

/**
 * Used both for the editor and for registering the providers. The two must agree, or Monaco would
 * not ask the providers about this script.
 */
const LANGUAGE = 'javascript'

interface FlowCodeEditorProps {
  /** The step that the script belongs to, and which says what it may read. */
  nodeId: string
  value: string
  onChange: (script: string) => void
}

/** Writes the script of a step. It knows what earlier steps hand on. */
export function FlowCodeEditor({ nodeId, value, onChange }: FlowCodeEditorProps) {
  const variables = useCodeVariables(nodeId)
  const isReadOnly = useFlowBuilderStore((state) => state.readOnly)
  const [isPickerOpen, setPickerOpen] = useState(false)
  // A getter and not the list, because `assist` receives it only once. With the plain list,
  // completions would stay as they were on mount.
  const getVariables = useLatest(variables)
  // Null before the editor has mounted and after it is gone; `insert` then has to do without it.
  const mounted = useRef<editor.IStandaloneCodeEditor>(null)
  const isInLoop = variables.some((variable) => variable.nodeId === '__loop__')

  /** In the place of what is selected. */
  const insert = ({ codePath, path }: FlowVariable) => {
    // The path as written in code comes first; the general path steps in when that is empty.
    const text = codePath || path
    const view = mounted.current
    const range = view?.getSelection()
    setPickerOpen(false)
    // With an editor, the edit replaces the selection, or goes in at the caret when nothing is
    // selected. Without one, the text is added on a new line: `a` and `input.id` become `a`, line
    // break, `input.id`. An empty script gets no leading line break.
    if (view && range) {
      view.executeEdits('insert-variable', [{ range, text, forceMoveMarkers: true }])
      view.focus()
    } else onChange(value ? `${value}\n${text}` : text)
  }
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <div className="flex flex-wrap items-center justify-between gap-2 text-sm text-muted-foreground">
        <span>
          Use <Code>input</Code> and <Code>steps</Code>
          {isInLoop && (
            <>
              {' '}
              · loop: <Code>item</Code>
            </>
          )}
        </span>
        <Popover
          label="Variables"
          open={isPickerOpen}
          onOpenChange={setPickerOpen}
          align="end"
          className="w-auto max-w-[calc(100vw-1rem)] overflow-hidden p-0"
          trigger={
            <Button
              variant="ghost"
              size="sm"
              icon={<Braces />}
              disabled={variables.length === 0 || isReadOnly}
              className="ml-auto"
            >
              Insert variable
            </Button>
          }
        >
          <VariablePicker options={variables} mode="code" onSelect={insert} />
        </Popover>
      </div>
      <div className="h-60 overflow-hidden rounded-lg border border-border-control focus-within:border-ring">
        <TextEditor
          label="JavaScript"
          language={LANGUAGE}
          value={value}
          isReadOnly={isReadOnly}
          options={{
            // The page and its canvas leave the keys of text fields alone, and know the other kind for none.
            editContext: false,
            fontSize: remScaledPx(12),
            quickSuggestions: { other: true, strings: true, comments: false },
            suggest: { preview: true },
            fixedOverflowWidgets: true,
            padding: { top: remScaledPx(6), bottom: remScaledPx(6) },
          }}
          onMount={(view, api) => {
            const assistance = assist(api, view, getVariables)
            mounted.current = view
            // Providers are registered with Monaco as a whole and not with this editor, so they
            // would go on answering after unmount if they were not disposed of here.
            return () => {
              mounted.current = null
              for (const part of assistance) part.dispose()
            }
          }}
          onChange={onChange}
        />
      </div>
    </div>
  )
}

/** Completes, explains and marks what the script reads of the flow, in this editor alone. */
function assist(
  api: CodeEditorApi,
  view: editor.IStandaloneCodeEditor,
  getVariables: () => readonly FlowVariable[],
): IDisposable[] {
  // The mark of ownership: the providers below compare the model they are asked about with this
  // one.
  const own = view.getModel()
  const marks = view.createDecorationsCollection()
  // Scans line by line and replaces the whole set of marks. Offsets count from 0, Monaco's columns
  // from 1: in `return input.id` the path starts at 7 and is 8 long, which gives columns 8 to 16.
  const mark = () =>
    marks.set(
      (own?.getLinesContent() ?? []).flatMap((line, index) =>
        codeReferences(line).map(({ path, start }) => ({
          range: new api.Range(index + 1, start + 1, index + 1, start + 1 + path.length),
          options: { inlineClassName: 'flow-code-var-ref' },
        })),
      ),
    )
  // The listener below reacts only to later changes, so the script that is there already is marked
  // here.
  mark()
  // A name that leads on is inserted with its dot, and the command opens the list again for the
  // next part. Other names are inserted as they are.
  const suggestionOf = (
    { name, kind, description, leadsOn, documentation, isMarkdown, detail, sortText }: CodeCompletion,
    range: InstanceType<CodeEditorApi['Range']>,
  ): languages.CompletionItem => ({
    label: { label: name, ...(description && { description }) },
    kind: api.languages.CompletionItemKind[kind],
    detail,
    documentation: isMarkdown ? { value: documentation } : documentation,
    insertText: leadsOn ? `${name}.` : name,
    sortText,
    range,
    ...(leadsOn && { command: { id: 'editor.action.triggerSuggest', title: 'Re-trigger suggestions' } }),
  })
  return [
    view.onDidChangeModelContent(mark),
    { dispose: () => marks.clear() },
    api.languages.registerCompletionItemProvider(LANGUAGE, {
      triggerCharacters: ['.'],
      provideCompletionItems(model, { lineNumber, column }) {
        // Monaco asks each provider of the language, whichever editor is in use. Without this
        // check, another JavaScript editor would be offered the variables of this step.
        if (model !== own) return { suggestions: [] }
        const before = model.getLineContent(lineNumber).slice(0, column - 1)
        const { items, replaced } = codeCompletions(before, getVariables())
        // Covers the part already typed, so that accepting an item replaces it. After `input.fo`
        // the caret is at column 9; with 2 characters replaced, the range runs from 7 to 9.
        const range = new api.Range(lineNumber, column - replaced, lineNumber, column)
        return { suggestions: items.map((item) => suggestionOf(item, range)) }
      },
    }),
    api.languages.registerHoverProvider(LANGUAGE, {
      provideHover(model, { lineNumber, column }) {
        const reference = model === own && codeReferenceAt(model.getLineContent(lineNumber), column - 1)
        if (!reference) return null
        const { path, start } = reference
        // Read at the time of hovering, so the description fits the graph as it is now.
        const { graph } = useFlowBuilderStore.getState()
        return {
          range: new api.Range(lineNumber, start + 1, lineNumber, start + 1 + path.length),
          contents: describeCodeReference(path, getVariables(), graph).map((part) => ({ value: part })),
        }
      },
    }),
  ]
}
