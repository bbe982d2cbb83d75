/** Whether the user looks at this window. */
export const hasAttention = (): boolean => !document.hidden && document.hasFocus()

/** Calls back whenever that may have changed. Answers the end of it. */
export function followAttention(onChange: () => void): () => void {
  const listening = new AbortController()
  document.addEventListener('visibilitychange', onChange, listening)
  window.addEventListener('focus', onChange, listening)
  window.addEventListener('blur', onChange, listening)
  return () => listening.abort()
}
