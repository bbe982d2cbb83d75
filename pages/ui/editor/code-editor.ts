/** The code editor with its workers: part of the pages, and loaded when one is first needed. */
import type * as Monaco from 'monaco-editor/editor/editor.api'

export type CodeEditorApi = typeof Monaco

let loaded: CodeEditorApi | undefined
let loading: Promise<CodeEditorApi> | undefined

async function load(): Promise<CodeEditorApi> {
  const [api, { default: EditorWorker }, { jsonDefaults }] = await Promise.all([
    import('monaco-editor/editor/editor.api'),
    import('monaco-editor/editor/editor.worker?worker'),
    import('monaco-editor/languages/features/json/register'),
    import('monaco-editor/features/register.all'),
    // The names of the languages. The grammar of each comes with the first text in it.
    import('monaco-editor/languages/definitions/register.all'),
  ])
  globalThis.MonacoEnvironment = { getWorker: () => new EditorWorker() }
  // Colours alone: files of this kind often hold comments, which its checks would call faults.
  jsonDefaults.setModeConfiguration({ tokens: true })
  api.editor.addKeybindingRule({
    keybinding: api.KeyCode.Tab,
    command: 'focusAndAcceptSuggestion',
    when: 'editorTextFocus && suggestWidgetVisible && !suggestWidgetHasFocusedSuggestion',
  })
  loaded = api
  return api
}

/** Tries again after a failure. */
export function loadCodeEditor(): Promise<CodeEditorApi> {
  loading ??= load().catch((failure: unknown) => {
    loading = undefined
    throw failure
  })
  return loading
}

/** Undefined before it has loaded. */
export const loadedCodeEditor = (): CodeEditorApi | undefined => loaded

const PLAIN = 'plaintext'

/** Where the editor has another name for a language. */
const EDITOR_NAMES: ReadonlyMap<string, string> = new Map([
  ['coffee', 'coffeescript'],
  ['protobuf', 'proto'],
  ['solidity', 'sol'],
  ['sophia', 'aes'],
])

/** The language as the editor knows it; one that it lacks shows as plain text. */
export function ensureEditorLanguage(
  { languages }: { languages: Pick<CodeEditorApi['languages'], 'getLanguages'> },
  language: string | null | undefined,
): string {
  const name = language?.trim().toLowerCase() || PLAIN
  const known = EDITOR_NAMES.get(name) ?? name
  return languages.getLanguages().some(({ id }) => id === known) ? known : PLAIN
}

/** Its lines end as those of the text do, on every system. */
export function createTextModel(
  api: CodeEditorApi,
  text: string,
  language?: string | null,
): Monaco.editor.ITextModel {
  const model = api.editor.createModel(text, ensureEditorLanguage(api, language))
  if (!text.includes('\r')) model.setEOL(api.editor.EndOfLineSequence.LF)
  return model
}
