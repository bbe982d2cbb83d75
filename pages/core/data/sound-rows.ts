import { isFilledText, isRecord } from '../json-record'

/**
 * A list as the pages count on it, whatever the service answers: a row without an id is none, and a member that is
 * missing or of another kind has the given one in its place.
 */
export function soundRows<Row extends { id: string }>(answer: unknown, members: Partial<Row>): Row[] {
  if (!Array.isArray(answer)) throw new TypeError('The answer is no list.')
  return answer.flatMap((row: unknown) => {
    if (!isRecord(row) || !isFilledText(row.id)) return []
    const missing = Object.entries(members).filter(([name, standIn]) => !isSameKind(row[name], standIn))
    return [(missing.length > 0 ? { ...row, ...Object.fromEntries(missing) } : row) as unknown as Row]
  })
}

const isSameKind = (value: unknown, other: unknown): boolean =>
  typeof value === typeof other && value !== null && Array.isArray(value) === Array.isArray(other)
