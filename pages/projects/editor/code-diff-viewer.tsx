import type { editor } from 'monaco-editor/editor/editor.api'
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useLatest } from '@/core/use-latest'
import { ChangeMarks } from './change-marks'
import { type CodeEditorApi, createTextModel, ensureEditorLanguage } from '@/ui/editor/code-editor'
import { CodeEditorFrame } from '@/ui/editor/code-editor-frame'
import './code-editor.css'
import { EDITOR_FONT_FAMILY, remScaledPx, useEditorAppTheme } from '@/ui/editor/editor-theme'
import { labelWithExit, letTabLeave } from '@/ui/editor/tab-exit'
import type { ChangeMarker } from './line-diff'
import { EditedText, replaceInView } from '@/ui/editor/edited-text'

export interface CodeDiffViewerProps {
  content: string
  /** An editor language id; see `editorLanguageForPath`. */
  language: string
  /** A new one makes the editor anew; between them it follows `content`. */
  versionKey?: string | undefined
  wordWrap?: 'off' | 'on'
  readOnly?: boolean
  onChange?: (text: string) => void
  /** Ctrl+S, also in a text that can't be edited. Gets what has been typed so far. */
  onSave?: (text: string) => void
  placeholder?: string | undefined
  changeMarkers?: readonly ChangeMarker[]
  /** Keeps room for the marks of deleted lines. */
  enableScmGutters?: boolean
  /** Its name for screen readers. */
  label?: string
}

const NO_MARKERS: readonly ChangeMarker[] = []

/** The code editor of the project pages. */
export const CodeDiffViewer = ({ versionKey, ...props }: CodeDiffViewerProps) => (
  <CodeEditorFrame>{(api) => <ThemedEditor key={versionKey} api={api} {...props} />}</CodeEditorFrame>
)

interface ThemedEditorProps extends Omit<CodeDiffViewerProps, 'versionKey'> {
  api: CodeEditorApi
}

/** Where somebody was in an editor. */
interface Place {
  view: editor.ICodeEditorViewState | null
  hasFocus: boolean
}

/** Another theme takes a new editor, which goes on where the last one was: somebody may be typing. */
function ThemedEditor(props: ThemedEditorProps) {
  const { themeKey, beforeMount } = useEditorAppTheme()
  const place = useRef<Place>(null)
  return <Editor key={themeKey} place={place} beforeMount={beforeMount} {...props} />
}

interface EditorProps extends ThemedEditorProps {
  beforeMount: (api: CodeEditorApi) => void
  place: RefObject<Place | null>
}

interface Mounted {
  view: editor.IStandaloneCodeEditor
  text: EditedText
  marks: ChangeMarks
}

const optionsOf = ({
  readOnly = false,
  wordWrap = 'off',
  placeholder,
  enableScmGutters = false,
  changeMarkers = NO_MARKERS,
  label = 'Editor content',
}: Omit<CodeDiffViewerProps, 'versionKey'>): editor.IEditorOptions => ({
  readOnly,
  wordWrap,
  ...(placeholder !== undefined && { placeholder }),
  ariaLabel: labelWithExit(label),
  glyphMargin: enableScmGutters || changeMarkers.length > 0,
  quickSuggestions: !readOnly,
  suggestOnTriggerCharacters: !readOnly,
})

function Editor({ api, beforeMount, place, ...props }: EditorProps) {
  const { content, language, changeMarkers = NO_MARKERS } = props
  const latest = useLatest(props)
  const host = useRef<HTMLDivElement>(null)
  const [mounted, setMounted] = useState<Mounted>()

  useLayoutEffect(() => {
    beforeMount(api)
    const model = createTextModel(api, latest().content, latest().language)
    const view = api.editor.create(host.current!, {
      ...optionsOf(latest()),
      model,
      folding: true,
      showFoldingControls: 'mouseover',
      foldingHighlight: true,
      matchBrackets: 'always',
      autoClosingBrackets: 'languageDefined',
      autoClosingQuotes: 'languageDefined',
      bracketPairColorization: { enabled: true },
      guides: { indentation: true, bracketPairs: true },
      renderLineHighlight: 'line',
      minimap: { enabled: false },
      scrollBeyondLastLine: false,
      fontSize: remScaledPx(13),
      padding: { top: remScaledPx(8) },
      fontFamily: EDITOR_FONT_FAMILY,
      automaticLayout: true,
      tabSize: 2,
      // What is suggested are other words of the text: Enter ends a line until the user has chosen one of them.
      suggest: { selectionMode: 'never' },
      scrollbar: { vertical: 'visible', horizontal: 'auto' },
      fixedOverflowWidgets: true,
      // Characters of other scripts are no attack in a text that people read here.
      unicodeHighlight: { ambiguousCharacters: false },
      // Asks otherwise whether it may take such characters out of the file.
      unusualLineTerminators: 'off',
    })
    letTabLeave(view)
    const text = new EditedText(model, latest().content, (typed) => {
      if (!latest().readOnly) latest().onChange?.(typed)
    })
    const marks = new ChangeMarks(api, view)
    // An action, unlike a command, belongs to the editor that has the focus. It doesn't end with it.
    const saving = view.addAction({
      id: 'app.save',
      label: 'Save',
      keybindings: [api.KeyMod.CtrlCmd | api.KeyCode.KeyS],
      run: () => latest().onSave?.(text.text),
    })
    view.onMouseDown(({ target }) => {
      if (target.type === api.editor.MouseTargetType.GUTTER_GLYPH_MARGIN)
        marks.toggle(target.position.lineNumber)
    })
    if (place.current) view.restoreViewState(place.current.view)
    if (place.current?.hasFocus) view.focus()
    setMounted({ view, text, marks })
    return () => {
      place.current = { view: view.saveViewState(), hasFocus: view.hasTextFocus() }
      marks.clear()
      text.stop()
      saving.dispose()
      view.dispose()
      model.dispose()
      setMounted(undefined)
    }
  }, [api, beforeMount, place, latest])

  useEffect(() => mounted?.text.show(content, replaceInView(mounted.view)), [mounted, content])
  useEffect(() => {
    const model = mounted?.view.getModel()
    if (model) api.editor.setModelLanguage(model, ensureEditorLanguage(api, language))
  }, [api, mounted, language])
  useEffect(() => mounted?.view.updateOptions(optionsOf(latest())))
  useEffect(() => mounted?.marks.show(changeMarkers), [mounted, changeMarkers])

  return <div ref={host} className="min-w-0 flex-1" />
}
