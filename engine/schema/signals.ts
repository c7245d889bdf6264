import { BinaryInput, BinaryOutput } from './binary'
import { WebRtcSignalUnion } from './structs'

// What devices in a call send each other travels as the union's envelope alone; inside a record its length would stand before it.

export function writeSignal(signal: WebRtcSignalUnion): Uint8Array {
  const output = new BinaryOutput()
  WebRtcSignalUnion.write(output, signal)
  return new BinaryInput(output.toByteArray()).readLengthPrefixedBytes()
}

export function readSignal(message: Uint8Array): WebRtcSignalUnion {
  const output = new BinaryOutput()
  output.writeLengthPrefixedBytes(message)
  return WebRtcSignalUnion.read(new BinaryInput(output.toByteArray()))
}
