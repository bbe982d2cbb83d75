import { useState } from 'react'
import { isRecord } from '@/core/json-record'
import { writeText } from '../inputs/json-text'

interface HeaderRow {
  id: number
  name: string
  value: string
}

const sameRows = (rows: readonly HeaderRow[], stored: unknown): boolean =>
  JSON.stringify(headersOf(rows)) === JSON.stringify(isRecord(stored) ? textsOf(stored) : {})

const textsOf = (headers: Record<string, unknown>): Record<string, string> =>
  Object.fromEntries(Object.entries(headers).map(([name, value]) => [name, writeText(value)]))

/** A row without a name is left out; of two with the same name the later one holds. */
const headersOf = (rows: readonly HeaderRow[]): Record<string, string> =>
  Object.fromEntries(rows.flatMap(({ name, value }) => (name.trim() ? [[name.trim(), value]] : [])))

let madeRows = 0
const newRow = (name = '', value = ''): HeaderRow => ({ id: ++madeRows, name, value })

const rowsOf = (stored: unknown): HeaderRow[] =>
  Object.entries(isRecord(stored) ? textsOf(stored) : {}).map(([name, value]) => newRow(name, value))

/**
 * The rows in which headers are written. Rows without a name stay in sight, and while a name is being typed, it takes
 * no value from another row whose name it passes through: "Accept" on the way to "Accept-Encoding".
 */
export function useHeaderRows(stored: unknown, write: (headers: Record<string, string>) => void) {
  const [rows, setRows] = useState(() => rowsOf(stored))
  const [pending, setPending] = useState(false)
  let shown = rows
  // Changed elsewhere: by an agent, or by undoing what it did.
  if (!pending && !sameRows(rows, stored)) {
    shown = rowsOf(stored)
    setRows(shown)
  }

  const commit = (next: HeaderRow[]) => {
    setRows(next)
    setPending(false)
    write(headersOf(next))
  }
  return {
    rows: shown,
    add: () => setRows([...shown, newRow()]),
    remove: (id: number) => commit(shown.filter((row) => row.id !== id)),
    setValue: (id: number, value: string) =>
      commit(shown.map((row) => (row.id === id ? { ...row, value } : row))),
    typeName: (id: number, name: string) => {
      const next = shown.map((row) => (row.id === id ? { ...row, name } : row))
      const names = next.map((row) => row.name.trim()).filter(Boolean)
      const wouldLose = name.trim() === '' || new Set(names).size < names.length
      if (!wouldLose) {
        commit(next)
        return
      }
      setRows(next)
      setPending(true)
    },
    /** A name is complete: what two rows call the same is one header now. */
    settle: () => {
      if (pending) commit(rowsOf(headersOf(shown)))
    },
  }
}
