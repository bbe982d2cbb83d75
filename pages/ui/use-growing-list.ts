import { type UIEvent, useState } from 'react'

const STEP = 100

/** For a list that may be long: how many of its rows to draw. More come as the reader nears the last ones. */
export function useGrowingList(length: number) {
  const [drawn, setDrawn] = useState(STEP)
  return {
    drawn,
    /** A row that is reached by key may lie beyond those that are drawn. */
    drawUpTo: (index: number) => index >= drawn && setDrawn(index + STEP),
    onScroll: ({ target }: UIEvent) => {
      const { scrollTop, clientHeight, scrollHeight } = target as HTMLElement
      if (scrollTop + 3 * clientHeight > scrollHeight && drawn < length) setDrawn(drawn + STEP)
    },
  }
}
