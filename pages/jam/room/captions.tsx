import { createContext, type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { jamsApi } from '@/core/endpoints/jams'
import { readStored, writeStored } from '@/core/page-storage'
import { useProvided } from '@/core/provided'
import { useCompanyEvents } from '@/core/realtime/company-events'
import { type CaptionLine, mergeCaption, toCaptionLine } from './caption-lines'
import { useJamDirectory } from './participant-directory'

const STORAGE_KEY = 'lk-jam-captions-enabled'
const LOADED_SEGMENTS = 100

export interface JamCaptionEntry extends CaptionLine {
  speaker: string
}

interface Captions {
  isSupported: boolean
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
  const [enabled, setEnabled] = useState(() => readStored('localStorage', STORAGE_KEY) === '1')
  const lines = useCaptionLines(jamId, companyId, enabled)
  const directory = useJamDirectory()
  const value = useMemo<Captions>(
    () => ({
      isSupported: true,
      enabled,
      setEnabled: (enabled) => {
        writeStored('localStorage', STORAGE_KEY, enabled ? '1' : '0')
        setEnabled(enabled)
      },
      lines: lines.map((line) => ({
        ...line,
        speaker: directory.get(line.userId)?.name || line.fallbackName || line.userId,
      })),
    }),
    [enabled, lines, directory],
  )
  return <CaptionsContext value={value}>{children}</CaptionsContext>
}

const NO_LINES: readonly CaptionLine[] = []

function useCaptionLines(jamId: string, companyId: string, enabled: boolean): readonly CaptionLine[] {
  const [lines, setLines] = useState(NO_LINES)
  /** Said since the transcript was asked for: it comes after what that holds. */
  const live = useRef<CaptionLine[]>([])
  const isWanted = enabled && companyId !== ''

  useEffect(() => {
    if (!isWanted) return undefined
    let isCurrent = true
    live.current = []
    const load = async () => {
      try {
        const segments = (await jamsApi.getTranscript(jamId, { limit: LOADED_SEGMENTS })) ?? []
        if (!isCurrent) return
        const loaded = segments.map(toCaptionLine)
        const isNew = ({ key }: CaptionLine) => !loaded.some((line) => line.key === key)
        setLines([...loaded, ...live.current.filter(isNew)].reduce(mergeCaption, NO_LINES))
      } catch (error) {
        if (isCurrent) console.warn('[JamCaptions] failed to load transcript:', error)
      }
    }
    void load()
    return () => {
      isCurrent = false
      setLines(NO_LINES)
    }
  }, [jamId, isWanted])

  useCompanyEvents({
    companyId,
    enabled: isWanted,
    onJamTranscript: (segment) => {
      if (segment.jam_id !== jamId) return
      const line = toCaptionLine(segment)
      live.current = [...live.current.filter(({ key }) => key !== line.key), line]
      setLines((lines) => mergeCaption(lines, line))
    },
  })
  return lines
}
