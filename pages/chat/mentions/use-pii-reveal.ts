/** The real values behind the placeholders that the backend puts in place of personal data. */
import { createContext, useMemo, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { piiApi } from '@/core/endpoints/pii'
import { collectPiiPlaceholders, type PiiValues } from '@/core/markup/pii'
import { queryKeys } from '@/core/query/query-keys'

/** Of one request. */
const MOST_PLACEHOLDERS = 50

const NO_VALUES: PiiValues = {}

/** What the rows of a message list know of them. */
export const PiiValuesContext = createContext<PiiValues>(NO_VALUES)

/** Asks for each placeholder of the texts once; one that the viewer may not see is kept as an empty value. */
export function usePiiReveal(texts: readonly string[]): PiiValues {
  const { activeWorkspaceId: workspace } = useAuth()
  const [known, setKnown] = useState({ workspace, values: NO_VALUES })
  const values = known.workspace === workspace ? known.values : NO_VALUES

  const placeholders = useMemo(() => collectPiiPlaceholders(texts), [texts])
  const missing = placeholders
    .filter((placeholder) => values[placeholder] === undefined)
    .slice(0, MOST_PLACEHOLDERS)
  const { data } = useWorkspaceQuery({
    queryKey: (company) => queryKeys.pii.reveal(company, missing.join(',')),
    queryFn: () => piiApi.reveal(missing),
    enabled: missing.length > 0,
    staleTime: Infinity,
  })
  if (data && missing.length > 0) {
    const revealed = Object.fromEntries(
      missing.map((placeholder) => [placeholder, data.pii?.[placeholder] ?? '']),
    )
    setKnown({ workspace, values: { ...values, ...revealed } })
  }
  return values
}
