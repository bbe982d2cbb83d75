import { type ReactNode, useEffect, useRef, useState } from 'react'

const STEP = 200

interface GrowingRowsProps<Row> {
  rows: readonly Row[]
  columns: number
  children: (row: Row, index: number) => ReactNode
}

/** The rows of a table of any length: more are drawn as the reader comes near the last ones. */
export function GrowingRows<Row>({ rows, columns, children }: GrowingRowsProps<Row>) {
  const [shown, setShown] = useState(STEP)
  const end = useRef<HTMLTableRowElement>(null)
  const isWhole = shown >= rows.length
  useEffect(() => {
    if (isWhole || !end.current) return undefined
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && setShown(shown + STEP), {
      rootMargin: '1000px',
    })
    observer.observe(end.current)
    return () => observer.disconnect()
  }, [isWhole, shown])
  return (
    <tbody>
      {rows.slice(0, shown).map(children)}
      {!isWhole && (
        <tr ref={end}>
          <td colSpan={columns}>…</td>
        </tr>
      )}
    </tbody>
  )
}
