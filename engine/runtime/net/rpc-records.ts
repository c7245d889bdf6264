// The envelopes around API requests, answers and update boxes.
import { BinaryInput, BinaryOutput } from '../../schema/binary'
import { byte, counted, int32, type OneOf, records, text } from './layout'

/** An API record on its way: its header and its fields. */
export interface Body {
  readonly header: number
  readonly body: Uint8Array
}

export const { read: readRpcRequest, write: writeRpcRequest } = records({ RpcRequest: [1, { header: int32, body: counted }] } as const)

const results = {
  RpcOk: [1, { header: int32, body: counted }],
  RpcError: [2, { code: int32, tag: text, text, canTryAgain: byte, extra: counted }],
  RpcFloodWait: [3, { seconds: int32 }],
  RpcInternalError: [4, { canTryAgain: byte, seconds: int32 }],
} as const

export type RpcResult = OneOf<typeof results>
export const { read: readRpcResult, write: writeRpcResult } = records(results)

/** An update box has no header byte. */
export function writeProtoUpdate({ header, body }: Body): Uint8Array {
  const output = new BinaryOutput(body.length + 16)
  output.writeInt32(header)
  output.writeLengthPrefixedBytes(body)
  return output.toByteArray()
}

export function readProtoUpdate(bytes: Uint8Array): Body {
  const input = new BinaryInput(bytes)
  return { header: input.readInt32(), body: input.readLengthPrefixedBytes() }
}
