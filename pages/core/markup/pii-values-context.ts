import { createContext } from 'react'
import type { PiiValues } from './pii'

/** The revealed values of the message list on screen. */
export const PiiValuesContext = createContext<PiiValues>({})
