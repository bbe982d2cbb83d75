/** Plays somebody in a media room, so that whoever tries a call alone finds company. */
import { DataPacket, TrackInfo, TrackSource, TrackType, UserPacket } from '@livekit/protocol'
import { MediaStreamTrack, RtpHeader, RtpPacket } from 'werift'

import films from './colleague-films.json'
import { newSid, Participant } from './participant'
import type { Room } from './room'

const FRAMES_PER_SECOND = 12
const PACKET_BYTES = 1100
const REPLY_MS = 900

export class Colleague extends Participant {
  private readonly film: Buffer[]
  private readonly picture = new MediaStreamTrack({ kind: 'video' })
  private projector?: NodeJS.Timeout
  private frame = 0
  private packet = 0

  /** `look` is any number: there are a few films, and each number has one. */
  constructor(room: Room, identity: string, name: string, look: number) {
    super(room, identity, name)
    this.film = films[look % films.length]!.map((frame) => Buffer.from(frame, 'base64'))
    const info = new TrackInfo({
      sid: newSid('TR'),
      type: TrackType.VIDEO,
      source: TrackSource.CAMERA,
      mimeType: 'video/vp8',
      width: 480,
      height: 270,
    })
    this.published.push({ owner: this, info, cid: info.sid, kind: 'video', media: this.picture })
    const sound = new TrackInfo({
      sid: newSid('TR'),
      type: TrackType.AUDIO,
      source: TrackSource.MICROPHONE,
      mimeType: 'audio/opus',
    })
    const silence = new MediaStreamTrack({ kind: 'audio' })
    this.published.push({ owner: this, info: sound, cid: sound.sid, kind: 'audio', media: silence })
  }

  /** The film runs while somebody can see it. */
  override catchUp(): void {
    const isWatched = this.room.others(this).some((other) => !(other instanceof Colleague))
    if (!isWatched) this.close()
    else this.projector ??= setInterval(() => this.showFrame(), 1000 / FRAMES_PER_SECOND)
  }

  override close(): void {
    clearInterval(this.projector)
    this.projector = undefined
  }

  /** Seems to speak. What they say is in the captions alone. */
  speak(milliseconds: number): void {
    this.room.speaks(this, true)
    setTimeout(() => this.room.speaks(this, false), milliseconds).unref()
  }

  /** Returns each reaction in kind. */
  override hear(channel: string, data: Buffer): void {
    const { value: message, participantIdentity } = DataPacket.fromBinary(data)
    const isOfColleague = this.room.participants.get(participantIdentity) instanceof Colleague
    if (message.case !== 'user' || message.value.topic !== 'reaction' || isOfColleague) return
    const text = Buffer.from(message.value.payload).toString()
    // Whatever it says, it comes back in the colleague's own name.
    const payload = Buffer.from(text.replaceAll(participantIdentity, this.identity))
    const value = new UserPacket({ topic: 'reaction', payload })
    const reply = Buffer.from(new DataPacket({ value: { case: 'user', value } }).toBinary())
    setTimeout(() => this.room.passOn(this, channel, reply), REPLY_MS).unref()
  }

  private showFrame(): void {
    const bytes = this.film[this.frame % this.film.length]!
    const timestamp = (this.frame * 90_000) / FRAMES_PER_SECOND
    this.frame += 1
    for (let start = 0; start < bytes.length; start += PACKET_BYTES) {
      this.packet += 1
      const header = new RtpHeader({
        payloadType: 96,
        sequenceNumber: this.packet % 2 ** 16,
        timestamp: timestamp % 2 ** 32,
        marker: start + PACKET_BYTES >= bytes.length,
      })
      // Each packet says whether a picture begins with it.
      const descriptor = Buffer.of(start === 0 ? 0x10 : 0)
      const payload = Buffer.concat([descriptor, bytes.subarray(start, start + PACKET_BYTES)])
      this.picture.writeRtp(new RtpPacket(header, payload))
    }
  }
}
