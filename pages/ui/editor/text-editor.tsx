import { useEffect, useLayoutEffect, useRef } from 'react'
import type { editor } from 'monaco-editor/editor/editor.api'
import { useLatest } from '@/core/use-latest'
import { type CodeEditorApi, ensureEditorLanguage } from './code-editor'
import { CodeEditorFrame } from './code-editor-frame'
import { EDITOR_FONT_FAMILY, remScaledPx, useEditorAppTheme } from './editor-theme'
import { labelWithExit, letTabLeave } from './tab-exit'

interface TextEditorProps {
  /** What is written here, for screen readers. */
  label: string
  value: string
  /** By the editor's name; plain text without one. */
  language?: string | undefined
  onChange: (text: string) => void
}

/** Writes one text with colours of its language. Another text needs an editor of its own, by its key. */
export const TextEditor = (props: TextEditorProps) => (
  <CodeEditorFrame>{(api) => <Editor api={api} {...props} />}</CodeEditorFrame>
)

function Editor({ api, ...props }: TextEditorProps & { api: CodeEditorApi }) {
  const { value } = props
  const { beforeMount } = useEditorAppTheme()
  const latest = useLatest(props)
  const getLook = useLatest(beforeMount)
  const host = useRef<HTMLDivElement>(null)
  const model = useRef<editor.ITextModel>(null)
  /** What the editor was given or has reported last. It may write the ends of lines in another way. */
  const known = useRef('')

  useLayoutEffect(() => {
    getLook()(api)
    const { label, language, value: text } = latest()
    known.current = text
    const own = api.editor.createModel(text, ensureEditorLanguage(api, language))
    model.current = own
    const view = api.editor.create(host.current!, {
      model: own,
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
    })
    letTabLeave(view)
    const typing = own.onDidChangeContent(({ isFlush }) => {
      // Another text was put in its place.
      if (isFlush) return
      known.current = own.getValue()
      latest().onChange(known.current)
    })
    return () => {
      typing.dispose()
      view.dispose()
      own.dispose()
    }
  }, [api, latest, getLook])

  useEffect(() => {
    if (value === known.current) return
    known.current = value
    model.current?.setValue(value)
  }, [value])
  return <div ref={host} className="min-w-0 flex-1" />
}
