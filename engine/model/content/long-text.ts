import { gzipSync } from 'fflate'
import { LARGEST_ITEM_BYTES } from '../../../api/limits'
import { gunzip } from '../../runtime/gzip'
import { JsonMessage } from '../../schema'
import { decodeText, encodeText } from '../../schema/binary'

/** Texts above this travel compressed. */
const LONGEST_PLAIN = 4096

/** The record that carries a JSON text. */
export const compressLongText = (text: string): JsonMessage =>
  text.length > LONGEST_PLAIN
    ? JsonMessage({ rawJson: '', compress: 'gz', rawBytes: gzipSync(encodeText(text)) })
    : JsonMessage({ rawJson: text })

/** The JSON text of a record. Throws when its compressed form is damaged or too large. */
export const expandLongText = (message: JsonMessage): string =>
  message.compress ? decodeText(gunzip(message.rawBytes ?? new Uint8Array(), LARGEST_ITEM_BYTES)) : message.rawJson

export const gzipSize = (text: string): number => gzipSync(encodeText(text)).length
