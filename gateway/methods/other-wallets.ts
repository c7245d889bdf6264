/*
 * Links and unlinks a user's wallets with other brands in two steps. Enrolling hands out a random
 * reference and remembers it in memory; verifying needs that reference and the user's code before
 * the link is written to the store. Listing and removing work on the stored links alone.
 */
import { WalletBrandItem } from '../../engine/schema/structs'
import * as rpc from '../../engine/schema/wallet'
import { on } from '../handlers'
import { type Context, randomToken, refuse, type Service } from '../service'
import { checkOwnCode } from './auth'

// Wallets that people have with other brands. Here they can be linked and unlinked; no money moves between brands.

const BRANDS: Readonly<Record<string, string>> = { SRV: 'سرو', NRN: 'نارون' }

interface Link {
  readonly reference: string
  readonly brand: string
}

/** For each user the last link that waits for its code. */
const begun = new WeakMap<Service, Map<number, Link>>()
/**
 * The map is created at first use. Being held by the service in memory, begun links don't outlast
 * it.
 */
const begunOf = ({ service }: Context) => {
  const known = begun.get(service) ?? new Map<number, Link>()
  begun.set(service, known)
  return known
}

export const otherWalletMethods = [
  on(rpc.GetWalletRelationshipBrand, ({ store, me }) => {
    const linked = store.all<{ brand: string }>('SELECT brand FROM other_wallets WHERE user = ? ORDER BY brand', me)
    return rpc.GetWalletRelationshipBrand.answer({
      brands: linked.map(({ brand }) => WalletBrandItem({ code: brand, name: BRANDS[brand] ?? brand })),
    })
  }),
  on(rpc.EnrollOtherWalletToBrand, (context, { brandCode }) => {
    if (!Object.hasOwn(BRANDS, brandCode)) refuse('BRAND_NOT_FOUND')
    const reference = randomToken()
    // Beginning again replaces the earlier link, whose reference is then answered with
    // REFERENCE_NOT_FOUND.
    begunOf(context).set(context.me, { reference, brand: brandCode })
    return rpc.EnrollOtherWalletToBrand.answer({ reference })
  }),
  on(rpc.VerifyEnrollOtherWalletToBrand, (context, { reference, otp, password, confirmPassword }) => {
    const link = begunOf(context).get(context.me)
    if (link?.reference !== reference) return refuse('REFERENCE_NOT_FOUND')
    checkOwnCode(context, otp, null)
    if (password !== confirmPassword) refuse('PASSWORD_INVALID')
    // Forgotten only after the checks, so a wrong code or two differing passwords leave the link
    // waiting for another try. Once it is through, the same reference can't be used again.
    begunOf(context).delete(context.me)
    context.store.run('INSERT OR IGNORE INTO other_wallets (user, brand) VALUES (?, ?)', context.me, link.brand)
    return rpc.VerifyEnrollOtherWalletToBrand.answer({})
  }),
  on(rpc.RemoveOtherWalletFromBrand, ({ store, me }, { brandCode }) => {
    store.run('DELETE FROM other_wallets WHERE user = ? AND brand = ?', me, brandCode)
    return rpc.RemoveOtherWalletFromBrand.answer({})
  }),
]
