/** Somebody in a media room. Without more, a colleague whom the room itself plays: nobody listens for them. */
import { ParticipantInfo, ParticipantInfo_State, TrackSource } from '@livekit/protocol'
import type { SignalResponse, TrackInfo } from '@livekit/protocol'
import type { MediaStreamTrack, RTCRtpTransceiver } from 'werift'

import type { Room } from './room'

/** An announced track. Others can receive it as soon as it has media. */
export interface PublishedTrack {
  owner: Participant
  info: TrackInfo
  /** How the owner's browser calls it. */
  cid: string
  kind: 'audio' | 'video'
  media?: MediaStreamTrack
  /** The section of the owner's connection that brings it. */
  section?: RTCRtpTransceiver
}

export type ServerMessage = NonNullable<ConstructorParameters<typeof SignalResponse>[0]>['message']

let counter = 0
export const newSid = (prefix: string): string => {
  counter += 1
  return `${prefix}_${counter.toString(36).padStart(8, '0')}`
}

export class Participant {
  readonly sid = newSid('PA')
  published: PublishedTrack[] = []

  constructor(
    readonly room: Room,
    readonly identity: string,
    readonly name = '',
  ) {}

  get info(): ParticipantInfo {
    return new ParticipantInfo({
      sid: this.sid,
      identity: this.identity,
      name: this.name,
      state: ParticipantInfo_State.ACTIVE,
      tracks: this.published.filter((track) => track.media).map((track) => track.info),
      permission: { canSubscribe: true, canPublish: true, canPublishData: true },
    })
  }

  /** What the others can hear and see of them. */
  get sends(): { audio: boolean; video: boolean } {
    const isSent = (source: TrackSource) =>
      this.published.some(({ media, info }) => media && info.source === source && !info.muted)
    return { audio: isSent(TrackSource.MICROPHONE), video: isSent(TrackSource.CAMERA) }
  }

  send(_message: ServerMessage): void {}

  /** Data that another participant has sent through the channel of that name. */
  hear(_channel: string, _data: Buffer): void {}

  /** Gets what the others have begun to send, and lets go of what they no longer do. */
  catchUp(): void {}

  close(): void {}
}
