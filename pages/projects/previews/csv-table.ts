/** Tables as text: values with commas, semicolons or tabs between them. */

interface CsvTable {
  header: string[]
  /** None is shorter than the header. */
  rows: string[][]
}

const DELIMITERS = [',', ';', '\t']

/** What stands most often between the values of the first line. */
export function detectCsvDelimiter(text: string): string {
  const [line = ''] = text.split(/\r\n|\r|\n/, 1)
  // Every other part stands between quotes.
  const open = line.split('"').filter((_part, index) => index % 2 === 0)
  let [delimiter, most] = [',', 0]
  for (const candidate of DELIMITERS) {
    const count = open.reduce((sum, part) => sum + part.split(candidate).length - 1, 0)
    if (count > most) [delimiter, most] = [candidate, count]
  }
  return delimiter
}

/** Quotes protect delimiters and line ends; two of them in a quoted part are one of the text. */
function parseDelimitedRows(text: string, delimiter: string): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  let field = ''
  let isQuoted = false
  // What lies between two marks is taken at once.
  let start = 0
  for (let index = 0; index < text.length; index++) {
    const character = text[index]
    if (isQuoted) {
      if (character !== '"') continue
      field += text.slice(start, index)
      if (text[index + 1] === '"') {
        field += '"'
        index++
      } else isQuoted = false
      start = index + 1
    } else if (character === '"' || character === '\r' || character === '\n' || character === delimiter) {
      field += text.slice(start, index)
      start = index + 1
      if (character === '"') isQuoted = true
      else if (character !== '\r') {
        row.push(field)
        field = ''
        if (character === '\n') {
          rows.push(row)
          row = []
        }
      }
    }
  }
  field += text.slice(start)
  if (field !== '' || row.length > 0) rows.push([...row, field])
  return rows
}

/** Undefined for a text that holds nothing. */
export function parseCsvTable(text: string): CsvTable | undefined {
  if (!text.trim()) return undefined
  const plain = text.replace(/^\uFEFF/, '')
  const [header, ...rows] = parseDelimitedRows(plain, detectCsvDelimiter(plain))
  return (
    header && {
      header,
      rows: rows.map((row) =>
        row.length < header.length ? [...row, ...Array<string>(header.length - row.length).fill('')] : row,
      ),
    }
  )
}
