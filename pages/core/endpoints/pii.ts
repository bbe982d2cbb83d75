import { at, post, type Sparse } from './operation'

export const piiApi = {
  /** The values behind the placeholders that stand in messages for personal data. */
  reveal: (tokens: string[]) => post<Sparse<{ pii: Record<string, string> }>>(at`/pii/reveal`, { tokens }),
}
