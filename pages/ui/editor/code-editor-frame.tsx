/*
 * Gives a code editor its place on the page and calls `children` with the editor's API as soon as
 * that is there. Until then it shows a spinner, or the failure with a way to try again. An API
 * that an earlier editor has loaded is used from the first render, without a spinner.
 */
import { type CSSProperties, type ReactNode, useEffect, useState } from 'react'
import { messageOf } from '@/core/message-of'
import { Spinner } from '../spinner'
import { FailureState } from '../states'
import { type CodeEditorApi, loadCodeEditor, loadedCodeEditor } from './code-editor'

interface CodeEditorFrameProps {
  style?: CSSProperties | undefined
  children: (api: CodeEditorApi) => ReactNode
}

/** The place of a code editor, also while the editor itself is still loading. */
export function CodeEditorFrame({ style, children }: CodeEditorFrameProps) {
  const [api, setApi] = useState(loadedCodeEditor)
  const [failure, setFailure] = useState<string>()
  // Kept in state so that its identity stays the same: the effect runs it on mounting and not
  // after each render, and `retry` calls the same function.
  const [load] = useState(() => () => {
    loadCodeEditor().then(
      (loaded) => setApi(loaded),
      (error: unknown) => setFailure(messageOf(error, 'Please try again.')),
    )
  })
  useEffect(load, [load])

  const retry = () => {
    setFailure(undefined)
    load()
  }
  return (
    <div style={style} className="flex size-full min-h-0 overflow-hidden">
      {api ? (
        children(api)
      ) : failure ? (
        <FailureState title="Couldn't load the editor" description={failure} onRetry={retry} />
      ) : (
        <Spinner label="Loading the editor" className="m-auto text-muted-foreground" />
      )}
    </div>
  )
}
