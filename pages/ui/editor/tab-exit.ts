import type { editor } from 'monaco-editor/editor/editor.api'

/** The label of an editor from which `letTabLeave` shows the way. */
export const labelWithExit = (label: string): string =>
  `${label}. Press Escape, then Tab, to leave the editor.`

/** An editor keeps the Tab key for its text. After Escape the key leads on, as it does everywhere else. */
export function letTabLeave(view: editor.IStandaloneCodeEditor): void {
  const setLeaving = (tabFocusMode: boolean) => view.updateOptions({ tabFocusMode })
  view.onKeyDown(({ browserEvent: { key } }) => {
    if (key !== 'Tab' && key !== 'Shift') setLeaving(key === 'Escape')
  })
  view.onDidBlurEditorText(() => setLeaving(false))
}
