/** A media room: who is in it, and what one participant does that the others must hear of. */
import { DataPacket, DisconnectReason, LeaveRequest_Action, ParticipantInfo_State } from '@livekit/protocol'

import { newSid } from './participant'
import type { Participant, PublishedTrack } from './participant'

export interface RoomListener {
  onEntered(room: Room, identity: string): void
  /** Somebody has gone, or hasn't come back after their connection broke off. */
  onLeft(room: Room, identity: string): void
  /** Somebody has begun or ceased to send something, or has muted it. */
  onMediaChanged(room: Room, participant: Participant): void
}

export class Room {
  readonly sid = newSid('RM')
  readonly participants = new Map<string, Participant>()

  constructor(
    readonly name: string,
    private readonly listener: RoomListener,
  ) {}

  add(participant: Participant): void {
    this.participants.set(participant.identity, participant)
    this.announce(participant)
    this.listener.onEntered(this, participant.identity)
  }

  others(participant: Participant): Participant[] {
    return [...this.participants.values()].filter((other) => other !== participant)
  }

  /** What the others send. */
  tracksFor(participant: Participant): PublishedTrack[] {
    return this.others(participant).flatMap((other) => other.published.filter((track) => track.media))
  }

  /** To be called after a change of what the participant sends. */
  mediaChanged(participant: Participant): void {
    this.announce(participant)
    this.listener.onMediaChanged(this, participant)
  }

  speaks({ sid }: Participant, active: boolean): void {
    const value = { speakers: [{ sid, active, level: active ? 0.5 : 0 }] }
    for (const each of this.participants.values()) each.send({ case: 'speakersChanged', value })
  }

  /** Hands data to the others in the name of the one who sent it, whatever name it carries. */
  passOn(from: Participant, channel: string, data: Buffer): void {
    const packet = DataPacket.fromBinary(data)
    packet.participantSid = from.sid
    packet.participantIdentity = from.identity
    const bytes = Buffer.from(packet.toBinary())
    const only = packet.destinationIdentities
    for (const other of this.others(from))
      if (only.length === 0 || only.includes(other.identity)) other.hear(channel, bytes)
  }

  /** Notes that somebody has gone, or hasn't come back. */
  remove(participant: Participant, reason = DisconnectReason.CLIENT_INITIATED): void {
    if (this.forget(participant, reason)) this.listener.onLeft(this, participant.identity)
  }

  /** Shows somebody the door. Their client gives the reason as that of its disconnect. */
  expel(participant: Participant, reason: DisconnectReason): void {
    participant.send({ case: 'leave', value: { reason, action: LeaveRequest_Action.DISCONNECT } })
    this.forget(participant, reason)
  }

  private forget(participant: Participant, reason: DisconnectReason): boolean {
    if (this.participants.get(participant.identity) !== participant) return false
    this.participants.delete(participant.identity)
    const { info } = participant
    info.state = ParticipantInfo_State.DISCONNECTED
    info.disconnectReason = reason
    this.announce(participant, info)
    participant.close()
    return true
  }

  private announce(participant: Participant, info = participant.info): void {
    for (const each of this.participants.values())
      each.send({ case: 'update', value: { participants: [info] } })
    for (const other of this.others(participant)) other.catchUp()
  }
}
