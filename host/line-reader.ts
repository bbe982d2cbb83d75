/**
 * Gives each complete line, trimmed and not blank; the text after the last newline waits for its end. A line
 * longer than the limit is given in pieces, or it would fill the memory.
 */
export function createLineReader(onLine: (line: string) => void, longestLine = Infinity) {
  let rest = ''
  const give = (line: string) => {
    if (line.trim()) onLine(line.trim())
  }
  function end(): void {
    give(rest)
    rest = ''
  }
  return {
    read(chunk: string): void {
      const lines = chunk.split('\n')
      lines[0] = rest + lines[0]
      rest = lines.pop() ?? ''
      lines.forEach(give)
      if (rest.length > longestLine) end()
    },
    end,
  }
}
