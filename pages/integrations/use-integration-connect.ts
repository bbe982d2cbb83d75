import { type ReactNode, useState } from 'react'
import type { NangoCatalogEntry } from '@/core/records'

interface IntegrationConnectOptions {
  /** The names of the connections that there are. */
  takenNames: readonly string[]
  onConnected?: () => void
}

/** Connects an outside service for the signed-in user. Until the sign-in with services stands, it says so. */
export function useIntegrationConnect(_options: IntegrationConnectOptions) {
  const [error, setError] = useState<string | null>(null)
  const connect = ({ display_name, unique_key }: NangoCatalogEntry) =>
    setError(`${display_name || unique_key} can't be connected from here yet.`)
  const connecting: string | null = null
  const dialogs: ReactNode = null
  return { connecting: connecting as string | null, error, connect, dialogs }
}
