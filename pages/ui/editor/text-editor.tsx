import { useEffect, useLayoutEffect, useRef } from 'react'
import type { editor } from 'monaco-editor/editor/editor.api'
import { useLatest } from '@/core/use-latest'
import { type CodeEditorApi, createTextModel } from './code-editor'
import { CodeEditorFrame } from './code-editor-frame'
import { EditedText, replaceInView } from './edited-text'
import { EDITOR_FONT_FAMILY, remScaledPx, useEditorAppTheme } from './editor-theme'
import { labelWithExit, letTabLeave } from './tab-exit'

interface TextEditorProps {
  /** What is written here, for screen readers. */
  label: string
  value: string
  /** By the editor's name; plain text without one. */
  language?: string | undefined
  isReadOnly?: boolean
  /** What this place wants of its editor beside what all have. */
  options?: editor.IStandaloneEditorConstructionOptions
  /** Gives the editor what only this place needs. Answers the end of that. */
  onMount?: (view: editor.IStandaloneCodeEditor, api: CodeEditorApi) => () => void
  onChange: (text: string) => void
}

/** Writes one text with colours of its language. Another text needs an editor of its own, by its key. */
export const TextEditor = (props: TextEditorProps) => (
  <CodeEditorFrame>{(api) => <Editor api={api} {...props} />}</CodeEditorFrame>
)

function Editor({ api, ...props }: TextEditorProps & { api: CodeEditorApi }) {
  const { value, isReadOnly = false } = props
  const { beforeMount } = useEditorAppTheme()
  const latest = useLatest({ ...props, beforeMount })
  const host = useRef<HTMLDivElement>(null)
  const mounted = useRef<{ view: editor.IStandaloneCodeEditor; text: EditedText }>(null)

  useLayoutEffect(() => {
    const { beforeMount, label, language, value: content, options, onMount } = latest()
    beforeMount(api)
    const model = createTextModel(api, content, language)
    const view = api.editor.create(host.current!, {
      model,
      ariaLabel: labelWithExit(label),
      minimap: { enabled: false },
      fontSize: remScaledPx(13),
      fontFamily: EDITOR_FONT_FAMILY,
      lineNumbersMinChars: 3,
      wordWrap: 'on',
      scrollBeyondLastLine: false,
      automaticLayout: true,
      tabSize: 2,
      wordBasedSuggestions: 'off',
      unicodeHighlight: { ambiguousCharacters: false },
      padding: { top: remScaledPx(12), bottom: remScaledPx(12) },
      ...options,
    })
    letTabLeave(view)
    const text = new EditedText(model, content, (typed) => latest().onChange(typed))
    const unmount = onMount?.(view, api)
    mounted.current = { view, text }
    return () => {
      mounted.current = null
      unmount?.()
      text.stop()
      view.dispose()
      model.dispose()
    }
  }, [api, latest])

  useEffect(() => {
    if (mounted.current) mounted.current.text.show(value, replaceInView(mounted.current.view))
  }, [value])
  useEffect(() => mounted.current?.view.updateOptions({ readOnly: isReadOnly }), [isReadOnly])
  return <div ref={host} className="min-w-0 flex-1" />
}
