/** Writing by voice, with the recogniser of the browser. */
import { useEffect, useRef, useState } from 'react'
import { useTimeout } from '@/core/clock'
import { useLatest } from '@/core/use-latest'

const ERROR_SHOWN_MS = 5000

/**
 * Keyed by the error code of the recogniser. A code that isn't listed is shown raw, and "aborted"
 * never gets as far as this lookup.
 */
const ERRORS = new Map([
  ['no-speech', 'No speech detected. Please try again.'],
  ['audio-capture', 'No microphone found. Please check your microphone.'],
  ['not-allowed', 'Microphone access denied. Please allow microphone access.'],
  ['network', 'Speech recognition unavailable. Try Chrome or Edge, or check browser privacy settings.'],
])

interface RecognitionResult {
  readonly isFinal: boolean
  readonly 0: { readonly transcript: string }
}

interface RecognitionEvent {
  resultIndex: number
  results: ArrayLike<RecognitionResult>
}

interface Recognition {
  start: () => void
  stop: () => void
  abort: () => void
}

type RecognitionClass = new () => Recognition

/**
 * Reads the globals at each call and not once at import, so a class that is put in place later is
 * still found. The plain name wins over the prefixed one.
 */
const recognitionClass = (): RecognitionClass | undefined => {
  const { SpeechRecognition, webkitSpeechRecognition } = globalThis as unknown as Record<
    string,
    RecognitionClass | undefined
  >
  return SpeechRecognition ?? webkitSpeechRecognition
}

/** Calls back with each finished utterance. */
export function useSpeechRecognition(onTranscript: (text: string) => void) {
  const latest = useLatest(onTranscript)
  const recognition = useRef<Recognition | null>(null)
  // Covers the gap between start() and onstart, when isListening is still false. A ref can be read
  // at once, so a second click before the next render sees it too.
  const isStarting = useRef(false)
  const [isSupported] = useState(() => recognitionClass() !== undefined)
  const [isListening, setListening] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [interimTranscript, setInterim] = useState('')

  useEffect(() => {
    const Recogniser = recognitionClass()
    if (!Recogniser) return undefined
    const recogniser = new Recogniser()
    const onstart = () => {
      isStarting.current = false
      setListening(true)
      setError(null)
      setInterim('')
    }
    const onresult = ({ resultIndex, results }: RecognitionEvent) => {
      // The results hold the earlier pieces of the session as well. Those before resultIndex have
      // not changed, and reading them again would hand on finished words twice.
      const news = Array.from(results).slice(resultIndex)
      const textOf = (isFinal: boolean) =>
        news
          .filter((result) => result.isFinal === isFinal)
          .map((result) => result[0].transcript)
          .join('')
      const final = textOf(true)
      // Finished text empties the interim even if unfinished pieces came with it: "good morning"
      // (final) with " ever" (not final) hands on the first and shows nothing.
      setInterim(final ? '' : textOf(false))
      if (final) latest()(final)
    }
    const onend = () => {
      isStarting.current = false
      setListening(false)
    }
    const onerror = ({ error: code }: { error: string }) => {
      // Resets both flags before the message is set, so a failure leaves the hook ready for
      // another start.
      onend()
      // An abort follows from stopping on purpose, such as the cleanup below, and is no failure to
      // tell of.
      if (code !== 'aborted') setError(ERRORS.get(code) ?? `Error: ${code}`)
    }
    const handlers = { onstart, onresult, onerror, onend }
    // The handlers are set before the recogniser can be reached through the ref, so no start can
    // run without them.
    Object.assign(recogniser, { continuous: false, interimResults: true, lang: 'en-US', ...handlers })
    recognition.current = recogniser
    // Ends a recording that is still running when the composer goes. With the ref at null, a later
    // start or stop does nothing.
    return () => {
      recogniser.abort()
      recognition.current = null
    }
  }, [latest])

  useTimeout(() => setError(null), ERROR_SHOWN_MS, error)

  const startListening = () => {
    // A recogniser that is already running throws when it is started again, hence both flags are
    // asked.
    if (!recognition.current || isListening || isStarting.current) return
    isStarting.current = true
    setError(null)
    try {
      recognition.current.start()
    } catch (refusal) {
      // No onstart will follow a refused start. Left at true, the flag would block every later
      // start.
      isStarting.current = false
      console.warn('[voice] The recogniser did not start:', refusal)
    }
  }
  const stopListening = () => {
    // Only the starting flag falls here; isListening stays true until the recogniser reports its
    // end through onend.
    isStarting.current = false
    try {
      recognition.current?.stop()
    } catch {
      // It had stopped by itself.
    }
  }
  const toggleListening = () => {
    // A start that is still under way counts as listening, so a quick second click calls it off.
    if (isListening || isStarting.current) stopListening()
    else startListening()
  }

  return {
    isListening,
    isSupported,
    error,
    interimTranscript,
    startListening,
    stopListening,
    toggleListening,
  }
}
