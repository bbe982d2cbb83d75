import { type ReactNode, useCallback, useState } from 'react'
import { whenNearView } from '@/ui/near-view'

const STEP = 40

interface GrowingRowsProps<Row> {
  rows: readonly Row[]
  children: (row: Row) => ReactNode
}

/** The rows of a table that may have thousands: more of them are drawn as the reader nears the last ones. */
export function GrowingRows<Row>({ rows, children }: GrowingRowsProps<Row>) {
  const [drawn, setDrawn] = useState(STEP)
  const watchEnd = useCallback((end: HTMLElement | null) => {
    return end ? whenNearView(end, () => setDrawn((drawn) => drawn + STEP)) : undefined
  }, [])
  return (
    <>
      {rows.slice(0, drawn).map(children)}
      {/* Made anew after each step: it may still be near. */}
      {drawn < rows.length && <tr key={drawn} ref={watchEnd} />}
    </>
  )
}
