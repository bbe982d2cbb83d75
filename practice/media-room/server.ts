/**
 * Media rooms: what each participant sends reaches all others. It speaks the signalling of the pages' media client, so
 * calls of the practice workspace are real ones.
 */
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { gunzipSync } from 'node:zlib'

import {
  DisconnectReason,
  JoinRequest,
  LeaveRequest_Action,
  SignalResponse,
  WrappedJoinRequest,
  WrappedJoinRequest_Compression,
} from '@livekit/protocol'
import { WebSocketServer } from 'ws'
import type { WebSocket } from 'ws'

import { readToken } from '@practice/signed-token'

import { Client, PING_SECONDS } from './client'
import { Room } from './room'
import type { RoomListener } from './room'

/** What a ticket says: the identity in the room, and the room. */
export interface Claims {
  sub: string
  name?: string
  video: { room: string }
}

/** A client drops its socket when it has heard nothing for so long. */
const SILENCE_SECONDS = 15

export class MediaRooms {
  private readonly rooms = new Map<string, Room>()
  /** Tickets outlive the call that they were given for. */
  private readonly ended = new Set<string>()
  private readonly sockets = new WebSocketServer({ noServer: true })

  constructor(
    private readonly secret: Buffer,
    private readonly listener: RoomListener,
  ) {}

  /** The room of this name, which is made when it is first asked for. */
  open(name: string): Room {
    const room = this.rooms.get(name) ?? new Room(name, this.listener)
    this.rooms.set(name, room)
    return room
  }

  /** Ends a call for everybody. */
  close(name: string): void {
    const room = this.rooms.get(name)
    this.rooms.delete(name)
    this.ended.add(name)
    for (const each of room?.participants.values() ?? []) room?.expel(each, DisconnectReason.ROOM_DELETED)
  }

  closeAll(): void {
    for (const name of this.rooms.keys()) this.close(name)
  }

  upgrade(request: IncomingMessage, stream: Duplex, head: Buffer): void {
    const { searchParams } = new URL(request.url ?? '', 'http://practice')
    const bearer = request.headers.authorization?.replace(/^Bearer /, '')
    const claims = readToken<Claims>(
      this.secret,
      searchParams.get('access_token') ?? bearer ?? '',
      Date.now(),
    )
    const join = claims && readJoinRequest(searchParams.get('join_request') ?? '')
    if (!join || this.ended.has(claims.video.room)) {
      stream.end('HTTP/1.1 401 Unauthorized\r\n\r\n')
      return
    }
    this.sockets.handleUpgrade(request, stream, head, (socket) => {
      if (join.reconnect) this.comeBack(socket, claims, join)
      else this.enter(socket, claims, join)
    })
  }

  private enter(socket: WebSocket, { sub, name, video }: Claims, join: JoinRequest): void {
    const room = this.open(video.room)
    const double = room.participants.get(sub)
    if (double) room.expel(double, DisconnectReason.DUPLICATE_IDENTITY)

    const client = new Client(room, sub, name)
    client.listenTo(socket)
    client.send({
      case: 'join',
      value: {
        room: { sid: room.sid, name: room.name },
        participant: client.info,
        otherParticipants: room.others(client).map((other) => other.info),
        serverInfo: { version: '1.9.0', protocol: 16 },
        enabledPublishCodecs: [{ mime: 'video/vp8' }, { mime: 'audio/opus' }],
        pingInterval: PING_SECONDS,
        pingTimeout: SILENCE_SECONDS,
      },
    })
    if (join.publisherOffer) client.answer(join.publisherOffer)
    room.add(client)
  }

  /** A client whose socket broke off goes on with the same peer connection, or is told to begin anew. */
  private comeBack(socket: WebSocket, { sub, video }: Claims, join: JoinRequest): void {
    const participants = this.rooms.get(video.room)?.participants
    const client = participants?.get(sub)
    if (!participants || !(client instanceof Client) || client.sid !== join.participantSid) {
      const message = { case: 'leave', value: { action: LeaveRequest_Action.RECONNECT } } as const
      socket.send(new SignalResponse({ message }).toBinary())
      return
    }
    client.listenTo(socket)
    client.send({ case: 'reconnect', value: {} })
    client.send({
      case: 'update',
      value: { participants: [...participants.values()].map(({ info }) => info) },
    })
  }
}

/** Null when it is not what a client would send. */
function readJoinRequest(parameter: string): JoinRequest | null {
  try {
    const { compression, joinRequest } = WrappedJoinRequest.fromBinary(Buffer.from(parameter, 'base64url'))
    const isPacked = compression === WrappedJoinRequest_Compression.GZIP
    return JoinRequest.fromBinary(isPacked ? gunzipSync(joinRequest) : joinRequest)
  } catch {
    return null
  }
}
