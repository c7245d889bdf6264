/*
 * Speaks the server's side of a framed, encrypted protocol over one socket. Incoming bytes are
 * decoded into a frame, checked for order and sorted by kind; data frames are acknowledged and
 * then go either to the key exchange or, once decrypted, to the session they name. Messages of the
 * session take the way back through the line, which seals them and shares one frame counter with
 * acks and pongs. The handshake has to come before pings and data, and an error thrown on the way
 * in closes the connection.
 */
import { randomBytes } from 'node:crypto'
import { sha256 } from '../engine/runtime/crypto/mac'
import { openLayers, type SessionCiphers, sealLayers, sessionCiphers } from '../engine/runtime/crypto/transport-keys'
import { decodeFrame, encodeFrame, FrameKind, VERSIONS } from '../engine/runtime/net/frame'
import {
  messageBytes,
  type ProtoMessage,
  readMessage,
  readProtoStruct,
  writeMessage,
  writeProtoStruct,
} from '../engine/runtime/net/proto-records'
import { BinaryInput, BinaryOutput } from '../engine/schema/binary'
import type { Exchange } from './exchange'
import type { SessionLine } from './sessions'

/** What a connection needs of the session it carries. */
export interface SessionEnd {
  receive(line: SessionLine, message: ProtoMessage): void
  leave(line: SessionLine): void
}

interface ConnectionNeeds {
  masterKey(authId: bigint): Uint8Array | undefined
  sessionOf(authId: bigint, id: bigint): SessionEnd
  exchange: Exchange
  closed(): void
}

export interface GatewayConnection {
  /** 0 until a session has shown its key here. */
  readonly authId: bigint
  received(bytes: Uint8Array): void
  close(): void
}

/** The gateway's end of one socket. Whatever is wrong with what comes in ends this connection and nothing else. */
export function acceptConnection(socket: { send(bytes: Uint8Array): void; close(): void }, needs: ConnectionNeeds): GatewayConnection {
  let isOpen = true
  let greeted = false
  // Frames and packages count apart: handshake answers, acks, pongs and key exchange replies take
  // a frame number but no package number. After a handshake and one sealed package, two frames
  // have gone out (0 and 1), and the first sealed answer is frame 2 but package 0.
  const frames = { sent: 0, received: 0 }
  const packages = { sent: 0, received: 0 }
  let session: { id: bigint; authId: bigint; ciphers: SessionCiphers; itself: SessionEnd | null } | null = null

  const send = (kind: number, body: Uint8Array) => {
    if (isOpen) socket.send(encodeFrame(frames.sent++, kind, body))
  }

  const line: SessionLine = {
    send(message) {
      if (!session || !isOpen) return
      // One number serves both the header and the sealing, so it is taken once and kept.
      const seq = packages.sent++
      const output = new BinaryOutput(message.payload.length + 256)
      output.writeInt64(session.authId)
      output.writeInt64(session.id)
      output.writeInt64(BigInt(seq))
      output.writeLengthPrefixedBytes(sealLayers(session.ciphers.outgoing, seq, messageBytes(message), randomBytes))
      send(FrameKind.data, output.toByteArray())
    },
    close,
  }

  function close() {
    if (!isOpen) return
    // Set before anybody is told, so that a call back into close returns at once and nothing more
    // is sent.
    isOpen = false
    session?.itself?.leave(line)
    socket.close()
    needs.closed()
  }

  function receivePackage(input: BinaryInput) {
    const authId = input.readInt64()
    const id = input.readInt64()
    if (authId === 0n) return exchangeKeys(id, input)
    if (!session) {
      const masterKey = needs.masterKey(authId)
      if (!masterKey) throw new Error(`Unknown auth id ${authId}`)
      // The ids came unencrypted, so this is only a claim. While itself is null, authId reads as 0
      // and close has no session to leave.
      session = { id, authId, ciphers: sessionCiphers(masterKey, 'server'), itself: null }
    }
    if (session.authId !== authId || session.id !== id) throw new Error('A connection carries one session')
    // The count grows only after it has matched, and the same count then opens the layers.
    if (input.readInt64() !== BigInt(packages.received)) throw new Error('Packages are out of order')
    const opened = openLayers(session.ciphers.incoming, packages.received++, input.readLengthPrefixedBytes())
    // Only now it is certain that this is who it says it is.
    session.itself ??= needs.sessionOf(authId, id)
    session.itself.receive(line, readMessage(new BinaryInput(opened)))
  }

  function exchangeKeys(sessionId: bigint, input: BinaryInput) {
    const message = readMessage(input)
    // Keys are agreed before a session begins on this connection, under ids that are all zero.
    if (session || sessionId !== 0n || message.id !== 0n) throw new Error('Not a package of the key exchange')
    const output = new BinaryOutput()
    output.writeInt64(0n)
    output.writeInt64(0n)
    writeMessage(output, { id: 0n, payload: writeProtoStruct(needs.exchange(readProtoStruct(message.payload))) })
    send(FrameKind.data, output.toByteArray())
  }

  function greet(input: BinaryInput) {
    if (greeted) throw new Error('Double handshake')
    greeted = true
    for (const version of VERSIONS) if (input.readByte() !== version) throw new Error('Another version')
    const answer = new BinaryOutput()
    for (const version of VERSIONS) answer.writeByte(version)
    // The client's bytes come with their length in front; their hash goes back after the versions.
    answer.writeBytes(sha256(input.readBytes(input.readInt32())))
    send(FrameKind.handshakeAnswer, answer.toByteArray())
  }

  function receive(bytes: Uint8Array) {
    const { index, kind, body } = decodeFrame(bytes)
    // Frames of every kind count here, also those that get no answer below.
    if (index !== frames.received++) throw new Error('Frames are out of order')
    if (kind === FrameKind.handshake) return greet(new BinaryInput(body))
    if (!greeted) throw new Error('No handshake yet')
    if (kind === FrameKind.ping) return send(FrameKind.pong, body)
    if (kind !== FrameKind.data) return
    // Before the work, which may take longer than the client waits for this.
    const ack = new BinaryOutput(4)
    // The client's frame number, not the one under which this ack travels.
    ack.writeInt32(index)
    send(FrameKind.ack, ack.toByteArray())
    receivePackage(new BinaryInput(body))
  }

  return {
    get authId() {
      return session?.itself ? session.authId : 0n
    },
    received(bytes) {
      if (!isOpen) return
      try {
        receive(bytes)
      } catch (failure) {
        console.warn(`gateway: a connection ends: ${failure instanceof Error ? failure.message : failure}`)
        // Errors that the session throws while it receives end up here, too.
        close()
      }
    },
    close,
  }
}
