/*
 * Provides the captions of one call: the on/off switch, and the latest lines with their speakers'
 * names. While captions are wanted, the transcript is loaded once for the call and live segments
 * are collected beside it. Both go through joinCaptions, which merges them by key, and useCaptions
 * then adds the names from the directory.
 */
import { useEffect, useMemo, useState } from 'react'
import { jamsApi } from '@/core/endpoints/jams'
import { provide } from '@/core/provided'
import { useCompanyEvents } from '@/core/realtime/company-events'
import { useAsyncValue } from '@/core/use-async-value'
import { useStoredSwitch } from '@/core/use-stored-switch'
import { type CaptionLine, joinCaptions, toCaptionLine } from './caption-lines'
import { useJamDirectory } from './participant-directory'

const STORAGE_KEY = 'lk-jam-captions-enabled'

export interface JamCaptionEntry extends CaptionLine {
  speaker: string
}

interface JamCaptionsProviderProps {
  jamId: string
  /** Empty for a guest, who has no part in the workspace and so no transcript. */
  companyId: string
}

/**
 * Names are resolved here rather than stored in the lines, so a change in the directory renames
 * lines already shown.
 */
function useCaptions({ jamId, companyId }: JamCaptionsProviderProps) {
  const [enabled, setEnabled] = useStoredSwitch(STORAGE_KEY)
  const lines = useCaptionLines(jamId, companyId, enabled)
  const directory = useJamDirectory()
  return useMemo(
    () => ({
      enabled,
      setEnabled,
      /** The oldest first. */
      lines: lines.map((line): JamCaptionEntry => ({
        ...line,
        speaker: directory.get(line.userId)?.name || line.fallbackName || line.userId,
      })),
    }),
    [enabled, setEnabled, lines, directory],
  )
}

export const [JamCaptionsProvider, useJamCaptions] = provide(
  useCaptions,
  'useJamCaptions must be used within JamCaptionsProvider',
)

const MOST_SEGMENTS = 100

/**
 * An undefined id means that no captions are wanted. A failed load counts as an empty transcript,
 * so live lines still show.
 */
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
  // The cleanup runs when captions stop being wanted, so old live segments don't come back at the
  // next start.
  useEffect(() => (isWanted ? () => setLive(NOTHING) : undefined), [isWanted])
  useCompanyEvents({
    companyId,
    enabled: isWanted,
    onJamTranscript: (segment) => {
      if (segment.jam_id !== jamId) return
      const line = toCaptionLine(segment)
      // Setting a known key keeps its place in the Map, so a growing segment doesn't jump to the
      // end. Beyond 100 the oldest entries drop out.
      setLive((known) => new Map([...new Map(known).set(line.key, line)].slice(-MOST_SEGMENTS)))
    },
  })
  // Loaded segments go first, and a live one with the same key overrides the text but keeps the
  // earlier place. With 100 loaded and 2 live, the 2 oldest are cut before joining.
  return useMemo(
    () => joinCaptions([...(loaded ?? []), ...live.values()].slice(-MOST_SEGMENTS)),
    [loaded, live],
  )
}
