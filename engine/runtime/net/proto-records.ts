// What travels inside packages, between frames and API records.
import { type BinaryInput, BinaryOutput, CodecException, MAX_VALUES } from '../../schema/binary'
import { counted, ids, int32, int64, type OneOf, records, text } from './layout'

export interface ProtoMessage {
  readonly id: bigint
  /** One of the records below. */
  readonly payload: Uint8Array
}

/**
 * The same layout serves a message alone and one inside a container. readMessage has to take the
 * fields in this order.
 */
export function writeMessage(output: BinaryOutput, message: ProtoMessage): void {
  output.writeInt64(message.id)
  output.writeLengthPrefixedBytes(message.payload)
}

export const readMessage = (input: BinaryInput): ProtoMessage => ({ id: input.readInt64(), payload: input.readLengthPrefixedBytes() })

/**
 * The 16 bytes on top of the payload are for the id, which takes eight, and the length in front of
 * the payload.
 */
export function messageBytes(message: ProtoMessage): Uint8Array {
  const output = new BinaryOutput(message.payload.length + 16)
  writeMessage(output, message)
  return output.toByteArray()
}

/**
 * A field type of its own, used by Container: a count, then the messages one after the other.
 */
const messages = {
  read(input: BinaryInput): readonly ProtoMessage[] {
    // The count comes from the other side and is checked before an array of that size is made.
    // With 90 bytes remaining, 10 messages pass and 11 are refused. It stays a bigint until then,
    // so a huge value is compared exactly.
    const count = input.readVarint()
    // An id and a length each: what can't be there needs no room.
    if (count < 0n || count > input.remaining / 9) throw new CodecException('Too many messages')
    // Array.from calls the function in index order, so the messages are read in the order in which
    // they were written.
    return Array.from({ length: Number(count) }, () => readMessage(input))
  },
  write(output: BinaryOutput, value: readonly ProtoMessage[]) {
    if (value.length > MAX_VALUES) throw new CodecException('Too many messages')
    output.writeVarint(value.length)
    for (const message of value) writeMessage(output, message)
  },
}

/**
 * Each name stands for a number and the fields of that record. `as const` keeps names and numbers
 * literal, so that OneOf can derive a union from them which code tells apart by `$`.
 */
const table = {
  Ping: [1, { id: int64 }],
  Pong: [2, { id: int64 }],
  RequestBox: [3, { request: counted }],
  ResponseBox: [4, { requestId: int64, response: counted }],
  UpdateBox: [5, { update: counted }],
  MessageAck: [6, { messageIds: ids }],
  UnsentMessage: [7, { messageId: int64, length: int32 }],
  UnsentResponse: [8, { requestId: int64, responseId: int64, length: int32 }],
  RequestResend: [9, { messageId: int64 }],
  Container: [10, { messages }],
  NewSession: [12, { sessionId: int64, firstMessageId: int64 }],
  Drop: [13, { messageId: int64, text }],
  SessionHello: [15, {}],
  SessionLost: [16, {}],
  AuthIdInvalid: [17, {}],
  // The key exchange.
  RequestStartAuth: [224, { randomId: int64 }],
  ResponseStartAuth: [225, { randomId: int64, keyIds: ids, serverNonce: counted }],
  RequestGetServerKey: [226, { keyId: int64 }],
  ResponseGetServerKey: [227, { keyId: int64, publicKey: counted }],
  RequestDH: [230, { randomId: int64, keyId: int64, clientNonce: counted, clientKey: counted }],
  ResponseDoDH: [231, { randomId: int64, verify: counted, signature: counted }],
} as const

export type ProtoStruct = OneOf<typeof table>
/**
 * Type, reader and writer all come from the one table, so a record added there is known to all
 * three.
 */
export const { read: readProtoStruct, write: writeProtoStruct } = records(table)

/**
 * Partial on purpose of the type: a record without an entry is logged by its bare name, so a
 * RequestBox gives 'RequestBox'. Boxes show ids at most, not the bytes they carry.
 */
const texts: { [N in ProtoStruct['$']]?: (record: Extract<ProtoStruct, { $: N }>) => string } = {
  Ping: ({ id }) => `Ping{${id}}`,
  Pong: ({ id }) => `Pong{${id}}`,
  ResponseBox: ({ requestId }) => `ResponseBox [${requestId}]`,
  MessageAck: ({ messageIds }) => `Ack [${messageIds.join(', ')}]`,
  UnsentMessage: ({ messageId }) => `UnsentMessage[${messageId}]`,
  UnsentResponse: ({ requestId, responseId }) => `UnsentResponse[${requestId}->${responseId}]`,
  Container: ({ messages }) => `Container[${messages.length} items]`,
  NewSession: ({ sessionId }) => `NewSession {${sessionId}}`,
  Drop: ({ text }) => `Drop[${text}]`,
  RequestStartAuth: ({ randomId }) => `RequestStartAuth{${randomId}}`,
}

/** For the log. */
export const protoText = (record: ProtoStruct): string =>
  // Found by the record's own name.
  (texts[record.$] as ((record: ProtoStruct) => string) | undefined)?.(record) ?? record.$

/**
 * Needs no readable payload, so it also serves for messages that cannot be parsed.
 */
export const messageText = ({ id }: ProtoMessage): string => `ProtoMessage [#${id}]`
