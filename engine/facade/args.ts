// Arguments in the forms in which the interface gives them. What isn't what it should be throws.
import type { ExtListArg, FileArg, FlagArg, LoadFilterModel, OptionalLong, QuoteArg } from '../../api'
import type { HistoryFilter } from '../modules/messages/history/load-store'
import type { Extras } from '../modules/messages/messages-module'
import { extFromJs } from '../plain/ext'
import { long, optionalLong, quoteFromJs } from '../plain/from-plain'

/** Any text but "true" counts as false, the empty one as none. */
export function flag(value: FlagArg | undefined): boolean | undefined {
  if (value === null || value === undefined || value === '') return undefined
  return String(value).toLowerCase() === 'true'
}

/** The id of a user or group, which may come as text. */
export function optionalId(value: OptionalLong | undefined): number | undefined {
  const read = optionalLong(value)
  if (read !== undefined && BigInt.asIntN(32, read) !== read) throw new Error(`Not an id: ${value}`)
  return read === undefined ? undefined : Number(read)
}

export const optionalTime = (value: OptionalLong | undefined): number | undefined => {
  const read = optionalLong(value)
  return read === undefined ? undefined : Number(read)
}

/** What most sends take beside the content. */
export interface SendArgs {
  quote?: QuoteArg | null | undefined
  parentId?: OptionalLong | undefined
  ext?: ExtListArg | undefined
  forcePublic?: FlagArg | undefined
  receiverUserId?: OptionalLong | undefined
  rid?: OptionalLong | undefined
}

export function extras({ quote, parentId, ext, forcePublic, receiverUserId, rid }: SendArgs): Extras {
  const id = optionalLong(rid)
  return {
    quote: quoteFromJs(quote),
    parentId: optionalLong(parentId),
    ext: extFromJs(ext),
    forcePublic: flag(forcePublic),
    receiverUserId: optionalId(receiverUserId),
    ...(id !== undefined && { rid: id }),
  }
}

const modes: Record<string, HistoryFilter['mode']> = { forward: 'FORWARD', both: 'BOTH' }

export function historyFilter(filter: LoadFilterModel): HistoryFilter {
  const { loadMode = 'backward', lastLoadedMessageDate, justArchive, loadChildren, parentIds, dataTypes, notDataTypes, randomIds } = filter
  return {
    mode: modes[loadMode] ?? 'BACKWARD',
    startDate: optionalLong(lastLoadedMessageDate),
    justArchive: justArchive ?? false,
    loadChildren: loadChildren ?? false,
    parentIds: parentIds?.map(long),
    dataTypes: dataTypes ?? undefined,
    notDataTypes: notDataTypes ?? undefined,
    randomIds: randomIds?.map(long),
  }
}

/** Pictures from the clipboard, and those that were scaled down, have no name yet. */
export const namedFile = (file: FileArg, name: string): File => ('name' in file ? file : new File([file], name, { type: file.type }))
