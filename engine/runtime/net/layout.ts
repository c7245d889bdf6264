// Small records of fixed layout, as the transport uses them below the API: a header byte, then the fields in a row.
import { BinaryInput, BinaryOutput, CodecException, encodeText } from '../../schema/binary'

interface Part<V> {
  read(input: BinaryInput): V
  write(output: BinaryOutput, value: V): void
}

export const byte: Part<number> = { read: (input) => input.readByte(), write: (output, value) => output.writeByte(value) }
export const int32: Part<number> = { read: (input) => input.readInt32(), write: (output, value) => output.writeInt32(value) }
export const int64: Part<bigint> = { read: (input) => input.readInt64(), write: (output, value) => output.writeInt64(value) }
export const counted: Part<Uint8Array> = {
  read: (input) => input.readLengthPrefixedBytes(),
  write: (output, value) => output.writeLengthPrefixedBytes(value),
}
export const text: Part<string> = {
  read: (input) => input.readString(),
  write: (output, value) => output.writeLengthPrefixedBytes(encodeText(value)),
}
export const ids: Part<readonly bigint[]> = {
  read: (input) => input.readLongArray(),
  write: (output, value) => output.writeLongArray(value),
}

type Parts = Record<string, Part<unknown>>
type Table = Record<string, readonly [header: number, parts: Parts]>

type RecordOf<N, P> = { readonly $: N } & { readonly [K in keyof P]: P[K] extends Part<infer V> ? V : never }

/** One of the records in a table, told apart by its name. */
export type OneOf<T extends Table> = { [N in keyof T]: RecordOf<N, T[N][1]> }[keyof T]

export function records<const T extends Table>(table: T) {
  const byHeader = new Map(Object.entries(table).map(([name, [header, parts]]) => [header, { name, parts: Object.entries(parts) }]))
  return {
    write(record: OneOf<T>): Uint8Array {
      const [header, parts] = table[record.$ as string]!
      const output = new BinaryOutput()
      output.writeByte(header)
      // The table gave the record its type, so its values fit its parts.
      for (const [name, part] of Object.entries(parts)) part.write(output, (record as Record<string, unknown>)[name])
      return output.toByteArray()
    },
    read(bytes: Uint8Array): OneOf<T> {
      const input = new BinaryInput(bytes)
      const header = input.readByte()
      const known = byHeader.get(header)
      if (!known) throw new CodecException(`Unable to read proto object with header #${header}`)
      const record: Record<string, unknown> = { $: known.name }
      for (const [name, part] of known.parts) record[name] = part.read(input)
      return record as OneOf<T>
    },
  }
}
