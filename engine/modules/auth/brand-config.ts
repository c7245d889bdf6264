import { type Json, parseJson, parseLong, writeJson } from '../../../api/exact-json'
import { lasting } from '../../../api/lasting'
import { logError } from '../../runtime/log'

/** Also after a login: an engine that knows no limits takes no file, and those that wait since the last run would be lost. */
export const BRAND_CONFIGS = lasting('device', 'brand_configs')

/** The business limits that the service sets for this brand. Amounts and sizes are whole numbers of any length. */
export interface BrandConfig {
  readonly authenticationType: number
  readonly authenticationPrice: bigint
  readonly minJoinGroupPrice: bigint
  readonly maxJoinGroupPrice: bigint
  readonly minVoucherAmount: bigint
  readonly maxVoucherAmount: bigint
  readonly qrReference: string
  /** What an account costs, by the kind of group that owns it. */
  readonly accountPrice: ReadonlyMap<string, bigint>
  /** In bytes. */
  readonly maxFileSize: bigint | null
  readonly ssoUrl: string | null
  readonly consoleBaseUrl: string | null
}

/** Null, and a line in the log, when the text isn't what the service promises. */
export function parseBrandConfig(text: string): BrandConfig | null {
  try {
    const json = object(parseJson(text))
    const optional = <T>(key: string, read: (value: Json | undefined) => T): T | null => (json[key] == null ? null : read(json[key]))
    return {
      authenticationType: Number(whole(json.authentication_type)),
      authenticationPrice: whole(json.authentication_price),
      minJoinGroupPrice: whole(json.min_join_group_price),
      maxJoinGroupPrice: whole(json.max_join_group_price),
      minVoucherAmount: whole(json.min_voucher_amount),
      maxVoucherAmount: whole(json.max_voucher_amount),
      qrReference: string(json.qr_reference),
      accountPrice: new Map(Object.entries(object(json.account_price)).map(([name, price]) => [name, whole(price)])),
      maxFileSize: optional('max_file_size', whole),
      ssoUrl: optional('sso_url', string)?.trim() || null,
      consoleBaseUrl: optional('console_base_url', string)?.trim() || null,
    }
  } catch (failure) {
    logError('BrandConfig', failure)
    return null
  }
}

export const brandConfigJson = (config: BrandConfig): string =>
  writeJson({
    authentication_type: config.authenticationType,
    authentication_price: config.authenticationPrice,
    min_join_group_price: config.minJoinGroupPrice,
    max_join_group_price: config.maxJoinGroupPrice,
    min_voucher_amount: config.minVoucherAmount,
    max_voucher_amount: config.maxVoucherAmount,
    qr_reference: config.qrReference,
    account_price: Object.fromEntries(config.accountPrice),
    max_file_size: config.maxFileSize ?? undefined,
    sso_url: config.ssoUrl ?? undefined,
    // Spelt so where it is stored.
    console_BASE_url: config.consoleBaseUrl ?? undefined,
  })

// Numbers that would lose digits come as text.
function whole(value: Json | undefined): bigint {
  const read =
    typeof value === 'number' && Number.isFinite(value) ? BigInt(Math.trunc(value)) : parseLong(typeof value === 'string' ? value : null)
  if (read === null) throw new Error(`Not a number: ${value}`)
  return read
}
function string(value: Json | undefined): string {
  if (typeof value !== 'string') throw new Error(`Not a text: ${value}`)
  return value
}
function object(value: Json | undefined): { readonly [name: string]: Json } {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) throw new Error('Not an object')
  return value
}
