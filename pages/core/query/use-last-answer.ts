import { useState } from 'react'
import type { QueryResult } from './use-cached-query'

/** What a query told last: it stays in use while the answer under another key is on its way. */
export function useLastAnswer<Data>({ data, isLoading }: Pick<QueryResult<Data>, 'data' | 'isLoading'>) {
  const [last, setLast] = useState(data)
  const answer = isLoading ? last : data
  if (answer !== last) setLast(answer)
  return answer
}
