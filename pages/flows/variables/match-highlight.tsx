interface MatchHighlightProps {
  text: string
  match?: readonly [start: number, end: number] | undefined
}

/** Shows where a text holds what was looked for. */
export function MatchHighlight({ text, match }: MatchHighlightProps) {
  if (!match) return text
  const [start, end] = match
  return (
    <>
      {text.slice(0, start)}
      <span className="font-semibold text-primary">{text.slice(start, end)}</span>
      {text.slice(end)}
    </>
  )
}
