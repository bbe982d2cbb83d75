import { at, post } from './request'

export const piiApi = {
  /** The values behind the placeholders that stand in messages for personal data. */
  reveal: (tokens: string[]) => post<{ pii: Record<string, string> }>(at`/pii/reveal`, { tokens }),
}
