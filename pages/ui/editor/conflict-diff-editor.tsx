/*
 * Shows the project's text on the left and a version that can be edited on the right, as a diff
 * side by side. The outer component waits for the editor's API and the theme; the inner one builds
 * both models and the view in a layout effect and takes them down again. What is typed goes
 * through `EditedText` to `onChange` and comes back as `merged`, which `show` knows as its own.
 * The layout effect has to run before the two effects after it, which work on what it left in
 * `mounted`.
 */
import type { editor } from 'monaco-editor/editor/editor.api'
import { useEffect, useLayoutEffect, useRef } from 'react'
import { editorLanguageForPath } from '@/core/markup/languages'
import { useLatest } from '@/core/use-latest'
import { type CodeEditorApi, createTextModel } from './code-editor'
import { CodeEditorFrame } from './code-editor-frame'
import { EDITOR_FONT_FAMILY, remScaledPx, useEditorAppTheme } from './editor-theme'
import { EditedText } from './edited-text'

interface ConflictDiffEditorProps {
  path: string
  /** Of the two sides, for screen readers. */
  labels: { original: string; modified: string }
  projectText: string
  /** The right-hand side, with what the user has made of it. */
  merged: string
  readOnly: boolean
  onChange: (merged: string) => void
  /** Pixels; else it fills its place. */
  height?: number | undefined
}

/** The project's file beside another version, which can be edited. */
export function ConflictDiffEditor({ height, ...props }: ConflictDiffEditorProps) {
  const { themeKey, beforeMount } = useEditorAppTheme()
  return (
    <CodeEditorFrame style={height === undefined ? undefined : { height }}>
      {(api) => <DiffEditor key={themeKey} api={api} beforeMount={beforeMount} {...props} />}
    </CodeEditorFrame>
  )
}

interface DiffEditorProps extends Omit<ConflictDiffEditorProps, 'height'> {
  api: CodeEditorApi
  beforeMount: (api: CodeEditorApi) => void
}

function DiffEditor({ api, beforeMount, ...props }: DiffEditorProps) {
  const { projectText, merged, readOnly } = props
  const latest = useLatest(props)
  const host = useRef<HTMLDivElement>(null)
  const mounted = useRef<{ view: editor.IStandaloneDiffEditor; text: EditedText }>(null)

  // A new API, theme or project text builds the editor anew. The rest is read through `latest()`:
  // with `merged` among the dependencies, each typed letter would throw the editor away.
  useLayoutEffect(() => {
    beforeMount(api)
    const { path, labels, merged: incoming } = latest()
    const language = editorLanguageForPath(path)
    const original = createTextModel(api, projectText, language)
    const modified = createTextModel(api, incoming, language)
    const view = api.editor.createDiffEditor(host.current!, {
      renderSideBySide: true,
      useInlineViewWhenSpaceIsLimited: false,
      originalEditable: false,
      renderOverviewRuler: true,
      renderIndicators: true,
      renderGutterMenu: false,
      lineNumbersMinChars: 3,
      minimap: { enabled: false },
      wordWrap: 'on',
      scrollBeyondLastLine: false,
      fontSize: remScaledPx(12),
      lineHeight: remScaledPx(18),
      padding: { top: remScaledPx(8), bottom: remScaledPx(8) },
      fontFamily: EDITOR_FONT_FAMILY,
      automaticLayout: true,
      scrollbar: { verticalScrollbarSize: remScaledPx(8), horizontalScrollbarSize: remScaledPx(8) },
      originalAriaLabel: labels.original,
      modifiedAriaLabel: labels.modified,
      unicodeHighlight: { ambiguousCharacters: false },
      unusualLineTerminators: 'off',
    })
    view.setModel({ original, modified })
    const text = new EditedText(modified, incoming, (typed) => latest().onChange(typed))
    mounted.current = { view, text }
    return () => {
      // The listener goes first, and the view before its models, so that no view is left showing a
      // model that is gone.
      text.stop()
      mounted.current = null
      view.dispose()
      original.dispose()
      modified.dispose()
    }
  }, [api, beforeMount, latest, projectText])
  useEffect(() => mounted.current?.text.show(merged), [merged])
  // Without dependencies, so it runs after every render: a view that was just built anew has not
  // been told `readOnly` yet.
  useEffect(() => mounted.current?.view.updateOptions({ readOnly }))

  return <div ref={host} className="min-w-0 flex-1" />
}
