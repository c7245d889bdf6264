// Things of the service are stored as their record came, fields of later versions included, in field 10 of a record of
// our own. Some carry a marker beside it: without it they stem from a version whose form nobody reads any more.
import { CodecException } from '../schema/codec'

export const MARKER = 1

export function unwrap<V>(record: V | undefined): V {
  if (record === undefined) throw new CodecException('Unable to deserialize wrapped object')
  return record
}

export function unwrapMarked<V>(marker: number | undefined, record: V | undefined): V {
  if (!marker) throw new CodecException('Unsupported obsolete format')
  return unwrap(record)
}
