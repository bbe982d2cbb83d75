import { createContext, type ReactNode, useEffect, useMemo, useState } from 'react'
import { jamsApi } from '@/core/endpoints/jams'
import { useProvided } from '@/core/provided'
import { useCompanyEvents } from '@/core/realtime/company-events'
import { useAsyncValue } from '@/core/use-async-value'
import { useStoredSwitch } from '@/core/use-stored-switch'
import { type CaptionLine, joinCaptions, toCaptionLine } from './caption-lines'
import { useJamDirectory } from './participant-directory'

const STORAGE_KEY = 'lk-jam-captions-enabled'

export interface JamCaptionEntry extends CaptionLine {
  speaker: string
}

interface Captions {
  enabled: boolean
  setEnabled: (enabled: boolean) => void
  /** The oldest first. */
  lines: readonly JamCaptionEntry[]
}

const CaptionsContext = createContext<Captions | null>(null)

export const useJamCaptions = (): Captions =>
  useProvided(CaptionsContext, 'useJamCaptions must be used within JamCaptionsProvider')

interface JamCaptionsProviderProps {
  jamId: string
  /** Empty for a guest, who has no part in the workspace and so no transcript. */
  companyId: string
  children: ReactNode
}

export function JamCaptionsProvider({ jamId, companyId, children }: JamCaptionsProviderProps) {
  const [enabled, setEnabled] = useStoredSwitch(STORAGE_KEY)
  const lines = useCaptionLines(jamId, companyId, enabled)
  const directory = useJamDirectory()
  const value = useMemo<Captions>(
    () => ({
      enabled,
      setEnabled,
      lines: lines.map((line) => ({
        ...line,
        speaker: directory.get(line.userId)?.name || line.fallbackName || line.userId,
      })),
    }),
    [enabled, setEnabled, lines, directory],
  )
  return <CaptionsContext value={value}>{children}</CaptionsContext>
}

const MOST_SEGMENTS = 100

async function loadSegments(jamId: string | undefined): Promise<readonly CaptionLine[]> {
  if (jamId === undefined) return []
  try {
    return (await jamsApi.getTranscript(jamId, { limit: MOST_SEGMENTS })).map(toCaptionLine)
  } catch (error) {
    console.warn('[JamCaptions] failed to load transcript:', error)
    return []
  }
}

const NOTHING: ReadonlyMap<string, CaptionLine> = new Map()

function useCaptionLines(jamId: string, companyId: string, enabled: boolean): readonly CaptionLine[] {
  const isWanted = enabled && companyId !== ''
  const { value: loaded } = useAsyncValue(isWanted ? jamId : undefined, loadSegments)
  /** Said since the user reads along, by segment. */
  const [live, setLive] = useState(NOTHING)
  useEffect(() => (isWanted ? () => setLive(NOTHING) : undefined), [isWanted])
  useCompanyEvents({
    companyId,
    enabled: isWanted,
    onJamTranscript: (segment) => {
      if (segment.jam_id !== jamId) return
      const line = toCaptionLine(segment)
      setLive((known) => new Map([...new Map(known).set(line.key, line)].slice(-MOST_SEGMENTS)))
    },
  })
  return useMemo(
    () => joinCaptions([...(loaded ?? []), ...live.values()].slice(-MOST_SEGMENTS)),
    [loaded, live],
  )
}
