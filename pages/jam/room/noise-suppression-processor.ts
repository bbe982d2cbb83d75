/** Sends the microphone through RNNoise, which runs in the audio thread. */
import { loadRnnoise, RnnoiseWorkletNode } from '@sapphi-red/web-noise-suppressor'
import wasmUrl from '@sapphi-red/web-noise-suppressor/rnnoise.wasm?url'
import simdWasmUrl from '@sapphi-red/web-noise-suppressor/rnnoise_simd.wasm?url'
// oxlint-disable-next-line import/default -- `?url` gives any file an address as its default export
import workletUrl from '@sapphi-red/web-noise-suppressor/rnnoiseWorklet.js?url'
import type { AudioProcessorOptions, Track, TrackProcessor } from 'livekit-client'
import { loudnessOf, suppressedShare } from './noise-level'
import closingUrl from './rnnoise-close.js?url&no-inline'

const SAMPLES = 512

let binary: Promise<ArrayBuffer> | undefined
/** Each audio context needs the worklet's module once. */
const modules = new WeakMap<AudioContext, Promise<void>>()

async function loadModules({ audioWorklet }: AudioContext): Promise<void> {
  await audioWorklet.addModule(closingUrl)
  await audioWorklet.addModule(workletUrl)
}

/** Kept when it succeeds: the next call for it tries again otherwise. */
function loadOnce(context: AudioContext): Promise<[ArrayBuffer, void]> {
  binary ??= loadRnnoise({ url: wasmUrl, simdUrl: simdWasmUrl })
  const module = modules.get(context) ?? loadModules(context)
  modules.set(context, module)
  binary.catch(() => {
    binary = undefined
  })
  module.catch(() => modules.delete(context))
  return Promise.all([binary, module])
}

interface Graph {
  source: MediaStreamAudioSourceNode
  suppressor: RnnoiseWorkletNode
  before: AnalyserNode
  after: AnalyserNode
}

export class JamNoiseSuppressionProcessor implements TrackProcessor<Track.Kind.Audio, AudioProcessorOptions> {
  readonly name = 'jam-noise-suppression'
  processedTrack?: MediaStreamTrack
  private graph: Graph | null = null
  private readonly wave = new Uint8Array(SAMPLES)

  async init({ audioContext, track }: AudioProcessorOptions): Promise<void> {
    // A room opens its context before the microphone, when the browser may not let it run yet: nobody would hear us.
    void audioContext.resume()
    const [wasmBinary] = await loadOnce(audioContext)
    // One channel in, or the second one of a stereo microphone comes out silent.
    const mono = { channelCount: 1, channelCountMode: 'explicit' } as const
    const source = audioContext.createMediaStreamSource(new MediaStream([track]))
    const suppressor = new RnnoiseWorkletNode(audioContext, { maxChannels: 1, wasmBinary })
    Object.assign(suppressor, mono)
    const before = new AnalyserNode(audioContext, { fftSize: SAMPLES })
    const after = new AnalyserNode(audioContext, { fftSize: SAMPLES })
    const destination = new MediaStreamAudioDestinationNode(audioContext, mono)
    source.connect(before)
    source.connect(suppressor).connect(after)
    suppressor.connect(destination)
    this.graph = { source, suppressor, before, after }
    this.processedTrack = destination.stream.getAudioTracks()[0]
  }

  async restart(options: AudioProcessorOptions): Promise<void> {
    await this.destroy()
    await this.init(options)
  }

  async destroy(): Promise<void> {
    this.graph?.source.disconnect()
    this.graph?.suppressor.disconnect()
    this.graph?.suppressor.destroy()
    this.processedTrack?.stop()
    this.graph = null
    this.processedTrack = undefined
  }

  /** How much of what the microphone hears is being kept from the others, from 0 to 1. */
  get level(): number {
    if (!this.graph) return 0
    const loudness = (analyser: AnalyserNode) => {
      analyser.getByteTimeDomainData(this.wave)
      return loudnessOf(this.wave)
    }
    return suppressedShare(loudness(this.graph.before), loudness(this.graph.after))
  }
}
