/** A participant at a browser: a socket for the signalling, and one peer connection for all that is sent or received. */
import { DisconnectReason, SignalRequest, SignalResponse, TrackInfo, TrackType } from '@livekit/protocol'
import type { AddTrackRequest, SessionDescription } from '@livekit/protocol'
import * as werift from 'werift'
import type { RTCRtpTransceiver } from 'werift'
import type { WebSocket } from 'ws'

import { newSid, Participant } from './participant'
import type { PublishedTrack, ServerMessage } from './participant'

type Kind = PublishedTrack['kind']

/** What is louder (in decibels below the loudest) counts as speech, until it has been silent for so long. */
const SPEECH_DB = 40
const SILENCE_MS = 500

/** How long somebody whose socket broke off, or whose busy machine fell silent, may take to come back. */
const GRACE_MS = 25_000
export const PING_SECONDS = 5

export class Client extends Participant {
  private socket: WebSocket | null = null
  private farewell?: NodeJS.Timeout
  private silence?: NodeJS.Timeout
  private readonly channels = new Map<string, werift.RTCDataChannel>()

  /** Which track of the others each receiving section carries; null once that has ended. */
  private readonly received = new Map<RTCRtpTransceiver, PublishedTrack | null>()
  /** How many receiving sections the browser has or was asked for. */
  private readonly sections = { audio: 0, video: 0 }
  private isOfferExpected = false
  private work: Promise<unknown> = Promise.resolve()

  private readonly peer = new werift.RTCPeerConnection({
    iceLite: true,
    iceServers: [],
    iceUseDefaultStunServer: false,
    iceAdditionalHostAddresses: ['127.0.0.1'],
    codecs: {
      audio: [werift.useOPUS()],
      video: [werift.useVP8({ rtcpFeedback: [werift.useNACK(), werift.usePLI(), werift.useTWCC()] })],
    },
    // Not the section's id (sdes:mid): the one of the sender's connection would be passed on.
    headerExtensions: {
      audio: [werift.useAudioLevelIndication()],
      video: [werift.useTransportWideCC()],
    },
  })

  constructor(...place: ConstructorParameters<typeof Participant>) {
    super(...place)
    this.peer.onDataChannel.subscribe((channel) => {
      this.channels.set(channel.label, channel)
      channel.onMessage.subscribe((data) => this.room.passOn(this, channel.label, Buffer.from(data)))
    })
    this.peer.onRemoteTransceiverAdded.subscribe((section) => {
      section.sender.onPictureLossIndication.subscribe(() => askForPicture(this.received.get(section)))
    })
  }

  /** From now on this socket is theirs, whether they are new or come back. */
  listenTo(socket: WebSocket): void {
    this.socket?.terminate()
    this.socket = socket
    this.awaitWord()
    socket.on('message', (data) => {
      this.awaitWord()
      try {
        this.receive(SignalRequest.fromBinary(data as Buffer).message)
      } catch {
        // Not a word of the protocol: whoever says it isn't the client that this socket was opened for.
        socket.terminate()
      }
    })
    socket.on('error', () => socket.terminate())
  }

  /** Clients say something every few seconds; those that have crashed or lost their network don't. */
  private awaitWord(): void {
    clearTimeout(this.farewell)
    this.farewell = setTimeout(
      () => this.room.remove(this, DisconnectReason.CONNECTION_TIMEOUT),
      PING_SECONDS * 1000 + GRACE_MS,
    )
  }

  override send(message: ServerMessage): void {
    this.socket?.send(new SignalResponse({ message }).toBinary())
  }

  override hear(channel: string, data: Buffer): void {
    this.channels.get(channel)?.send(data)
  }

  override close(): void {
    clearTimeout(this.farewell)
    clearTimeout(this.silence)
    this.socket = null
    void this.peer.close()
  }

  private receive(message: SignalRequest['message']): void {
    switch (message.case) {
      case 'offer':
        this.answer(message.value)
        break
      case 'addTrack':
        this.announceTrack(message.value)
        break
      case 'mute': {
        const track = this.published.find(({ info }) => info.sid === message.value.sid)
        if (!track) break
        track.info.muted = message.value.muted
        this.room.mediaChanged(this)
        break
      }
      case 'pingReq': {
        const value = { lastPingTimestamp: message.value.timestamp, timestamp: BigInt(Date.now()) }
        this.send({ case: 'pongResp', value })
        break
      }
      case 'leave':
        this.room.remove(this)
        break
      default: // Everything else may go unanswered.
    }
  }

  private announceTrack(request: AddTrackRequest): void {
    const { cid, type, source, name, muted, width, height, stream } = request
    const kind = type === TrackType.AUDIO ? 'audio' : 'video'
    const mimeType = kind === 'audio' ? 'audio/opus' : 'video/vp8'
    const sid = newSid('TR')
    const info = new TrackInfo({ sid, type, source, name, muted, width, height, stream, mimeType })
    this.published.push({ owner: this, info, cid, kind })
    this.send({ case: 'trackPublished', value: { cid, track: info } })
  }

  /** Offers are answered one after the other. What fails because the participant has left is no error. */
  answer(offer: SessionDescription): void {
    this.work = this.work
      .then(() => this.negotiate(offer))
      .catch((error: unknown) => this.socket && console.error('[media room]', error))
  }

  /** Asks the browser for an offer if it doesn't receive exactly what the others send. */
  override catchUp(): void {
    const { fresh, ended } = this.compare()
    if (this.isOfferExpected || fresh.length + ended.length === 0) return
    this.isOfferExpected = true
    const lacking = (kind: Kind) => {
      const used = [...this.received.keys(), ...fresh].filter((each) => each.kind === kind).length
      const more = Math.max(0, used - this.sections[kind])
      this.sections[kind] += more
      return more
    }
    // Without new sections this is still the way to be sent an offer.
    const value = { numAudios: lacking('audio'), numVideos: lacking('video') }
    this.send({ case: 'mediaSectionsRequirement', value })
  }

  /** Tracks of the others that aren't received yet, and sections whose track has ended. */
  private compare() {
    const sent = new Set(this.room.tracksFor(this))
    const received = new Set(this.received.values())
    return {
      fresh: [...sent].filter((track) => !received.has(track)),
      ended: [...this.received].filter(([, track]) => track && !sent.has(track)).map(([section]) => section),
    }
  }

  private async negotiate(offer: SessionDescription): Promise<void> {
    this.isOfferExpected = false
    await this.peer.setRemoteDescription({ type: 'offer', sdp: offer.sdp })
    const offered = readSections(offer.sdp)
    const sections = this.peer.getTransceivers()
    const receiving = sections.filter(({ mid }) => offered.get(mid ?? '')?.direction === 'recvonly')
    for (const kind of ['audio', 'video'] as const) {
      const there = receiving.filter((section) => section.kind === kind).length
      this.sections[kind] = Math.max(this.sections[kind], there)
    }

    const hasChanged = this.noteMedia(sections, offered)
    await this.fill(receiving)
    await this.peer.setLocalDescription(await this.peer.createAnswer())

    const midToTrackId: Record<string, string> = {}
    for (const [{ mid }, track] of this.received) if (track && mid) midToTrackId[mid] = track.info.sid
    const sdp = this.peer.localDescription?.sdp
    this.send({ case: 'answer', value: { type: 'answer', sdp, id: offer.id, midToTrackId } })
    if (hasChanged) this.room.mediaChanged(this)
    this.catchUp()
  }

  /** Notes which announced tracks begin or cease to be sent with this offer; answers whether any does. */
  private noteMedia(sections: RTCRtpTransceiver[], offered: ReturnType<typeof readSections>): boolean {
    let hasChanged = false
    for (const section of sections) {
      const { direction, trackId } = offered.get(section.mid ?? '') ?? {}
      const isSent = direction === 'sendonly'
      const known = this.published.find((track) => track.section === section)
      const begun = isSent && !known && this.published.find((track) => track.cid === trackId)
      if (known && !isSent) this.published = this.published.filter((track) => track !== known)
      if (begun) {
        begun.section = section
        begun.media = section.receiver.track
        if (begun.kind === 'audio') this.listenForSpeech(begun.media)
      }
      hasChanged ||= Boolean(begun) || Boolean(known && !isSent)
    }
    return hasChanged
  }

  /** Each new track of the others takes a section never used: a browser would show it late in an old one. */
  private async fill(receiving: RTCRtpTransceiver[]): Promise<void> {
    const { fresh, ended } = this.compare()
    for (const track of fresh) {
      const section = receiving.find((each) => each.kind === track.kind && !this.received.has(each))
      if (!section || !track.media) continue
      this.received.set(section, track)
      await section.sender.replaceTrack(track.media)
      section.sender.streamIds = [`${track.owner.sid}|${track.info.sid}`]
      section.setDirection('sendonly')
    }
    for (const section of ended) {
      this.received.set(section, null)
      await section.sender.replaceTrack(null)
      section.setDirection('inactive')
    }
  }

  private listenForSpeech(media: werift.MediaStreamTrack): void {
    media.onReceiveRtp.subscribe((_packet, extensions) => {
      const loudness = extensions?.[werift.RTP_EXTENSION_URI.audioLevelIndication] as
        | { level: number }
        | undefined
      if (!loudness || loudness.level >= SPEECH_DB) return
      if (!this.silence) this.room.speaks(this, true)
      clearTimeout(this.silence)
      this.silence = setTimeout(() => {
        this.silence = undefined
        this.room.speaks(this, false)
      }, SILENCE_MS)
    })
  }
}

/** Has a whole picture sent: later ones only say what changed. */
function askForPicture(track: PublishedTrack | null | undefined): void {
  const receiver = track?.section?.receiver
  if (track?.kind === 'video' && receiver?.track.ssrc) void receiver.sendRtcpPLI(receiver.track.ssrc)
}

/** The sections of an offer by their id: which way they go and which track they send. */
const readSections = (sdp: string) =>
  new Map(
    sdp.split('\r\nm=').map((section) => {
      const read = (pattern: RegExp) => pattern.exec(section)?.[1]
      const direction = read(/^a=(sendrecv|sendonly|recvonly|inactive)/m)
      return [read(/^a=mid:(\S+)/m) ?? '', { direction, trackId: read(/^a=msid:\S+ (\S+)/m) }]
    }),
  )
