/*
 * Turns the wallet calls of the interface into requests of the schema and their answers into plain
 * objects. A call first converts its arguments, then goes through ask, or through pay where money
 * is transferred, and both run it under its name with the wallet that run supplies. On the way
 * back the schema's own marks are dropped and many of the large numbers become text. The two reads
 * of the brand's settings go around run, to the auth module, and so convert their errors
 * themselves.
 */
import type { JsBrandConfig, LongArg, OptionalLong, WalletOperations } from '../../../api'
import { parseJson } from '../../../api/exact-json'
import { long, optionalLong } from '../../plain/from-plain'
import { toQrVoucher, toVoucher, toWalletTransaction } from '../../plain/wallet'
import * as api from '../../schema'
import type { Call } from '../../schema/codec'
import { optionalTime } from '../args'
import type { Core } from '../core'
import { nothing, toJsError } from '../request'

/**
 * Only undefined becomes null, so a real zero survives as "0" and can be told from a value that
 * isn't set.
 */
const textOrNull = (value: bigint | number | undefined): string | null => (value === undefined ? null : String(value))
/** The service tells these two by the login. */
const OWN_ACCOUNT = { tenantCode: '', username: '' }

/** Money. Every operation is one request of the service; nothing is kept here. */
export function walletOperations({ modules, run }: Core): WalletOperations {
  // The reading is done inside the callback, after the answer has come, so an answer that can't be
  // converted fails in the same run as a request that does. The call itself is built by the caller
  // beforehand: an argument that doesn't convert throws before any request starts.
  const ask = <Answer, Result>(name: string, call: Call<Answer>, read: (answer: Answer) => Result): Promise<Result> =>
    run(name, async ({ wallet }) => read(await wallet.request(call)))
  // Transfers go through wallet.pay and not wallet.request, and give back the tracking code alone.
  // A new operation that moves money out of the wallet belongs here and not in ask.
  const pay = (name: string, call: Call<{ readonly trackingCode: string }>): Promise<string> =>
    run(name, async ({ wallet }) => (await wallet.pay(call)).trackingCode)
  // Takes the schema's $ off and copies the other fields as they are, so a row must have no field
  // that needs converting. Lists with such fields, as the transactions and vouchers, are mapped by
  // hand below.
  const rows = <Row extends { readonly $: string }>(records: readonly Row[]) => records.map(({ $: _, ...row }) => row)
  const pairs = (headers: readonly api.Pair[]) => headers.map(({ key, value }) => ({ key, value }))
  // Uses || and not ??, so an empty text counts as not given, just as null does, and no filter is
  // sent for it.
  const optionalText = (value: string | null | undefined) => value || undefined
  // Amounts travel as text: 1500 goes out as "1500". No range or sign is checked here.
  const amount = (value: LongArg) => String(value)
  const optional = (value: OptionalLong) => optionalLong(value)

  return {
    getWalletUserInfo: () => ask('getWalletUserInfo', api.WalletUserInfo({}), ({ $: _, ...info }) => info),
    setWalletUserInfo: (firstName, lastName, nationalCode, shebaCode, cardNumber) =>
      ask('setWalletUserInfo', api.SetWalletUserInfo({ firstName, lastName, nationalCode, shebaCode, cardNumber }), (saved) => ({
        firstName: saved.firstName,
        lastName: saved.lastName,
      })),
    getWalletAccounts: () => ask('getWalletAccounts', api.LoadWalletAccounts({}), ({ accounts }) => rows(accounts)),
    newWalletCharge: (tenantCode, username, sum, callbackUrl) =>
      ask('newWalletCharge', api.WalletCharge({ tenantCode, username, amount: amount(sum), callbackUrl }), ({ paymentUrl }) => paymentUrl),
    getWalletTenants: () => ask('getWalletTenants', api.GetWalletTenants({}), ({ tenants }) => rows(tenants)),
    getWalletQRCode: (currencyCode) => ask('getWalletQRCode', api.WalletQRCode({ currencyCode }), ({ qrCode }) => qrCode),
    getUserInfoByQRCode: (qrCode) => ask('getUserInfoByQRCode', api.UserInfoByQRCode({ qrCode }), ({ recipientName }) => recipientName),
    // The first two arguments hold the places that the interface gives them and aren't read;
    // OWN_ACCOUNT fills their fields. The rid comes from the caller and isn't made here, so
    // whoever wants to ask for the transfer by its rid later has to keep it.
    transferByQRCode: (_tenantCode, _username, sum, qrCode, description, rid) =>
      pay(
        'transferByQRCode',
        api.WalletTransferByQRCode({ ...OWN_ACCOUNT, amount: amount(sum), toQRCode: qrCode, desc: description, rid: long(rid) }),
      ),
    // The interface gives a uid and no access hash, so the peer is sent with 0n in its place.
    transferByUser: (_tenantCode, _username, sum, uid, description, currencyCode, rid) =>
      pay(
        'transferByUser',
        api.WalletTransferByUser({
          ...OWN_ACCOUNT,
          amount: amount(sum),
          toUserPeer: api.UserOutPeer({ uid, accessHash: 0n }),
          desc: description,
          currencyCode,
          rid: long(rid),
        }),
      ),
    transferToBank: (accountNumber, sum, description, rid) =>
      pay('transferToBank', api.WalletTransferToBank({ accountNumber, amount: amount(sum), desc: description, rid: long(rid) })),
    getWalletTransaction: (rid) =>
      ask('getWalletTransaction', api.GetWalletTransaction({ rid: long(rid) }), ({ reference, stateCode }) => ({ reference, stateCode })),
    // The whole record goes through toWalletTransaction, unlike getWalletTransaction above, which
    // asks by rid and passes on just the reference and the state.
    getWalletTransactionInfo: (id) =>
      ask('getWalletTransactionInfo', api.GetWalletTransactionInfo({ id: long(id) }), ({ transactionInfo }) =>
        toWalletTransaction(transactionInfo),
      ),
    // The defaults let a caller leave out the last four arguments. They stand in for undefined
    // alone, not for null. BigInt throws for a fraction such as 1.5, so offset and limit must be
    // whole. In the answer an id of 15n becomes "15", and a transaction without a postDate gets no
    // such key at all, not one that holds undefined.
    getWalletTransactions: (
      offset,
      limit,
      accountNumber,
      ascending,
      includeDone,
      includePending,
      includeCanceled,
      fromDate = null,
      toDate = null,
      voucherReference = '',
      transactionTypes = [],
    ) =>
      ask(
        'getWalletTransactions',
        api.WalletTransactionsEx({
          offset: BigInt(offset),
          limit: BigInt(limit),
          accountNumber: optionalText(accountNumber),
          ascending,
          includeDone,
          includePending,
          includeCanceled,
          fromDate: optionalTime(fromDate),
          toDate: optionalTime(toDate),
          voucherReference,
          transactionTypes,
        }),
        ({ transactions, count }) => ({
          transactions: transactions.map(({ $: _, id, postDate, ...row }) => ({
            ...row,
            id: String(id),
            ...(postDate !== undefined && { postDate }),
          })),
          count: String(count),
        }),
      ),

    startAuthentication: (nationalCode, birthDate) =>
      ask('startAuthentication', api.WalletStartAuthentication({ nationalCode, birthDate }), ({ status }) => ({ status })),
    // Fields that the answer leaves out get plain defaults, so the interface needn't check for
    // undefined. The headers have no default and must be there.
    checkPersonalInfo: (serialNumber) =>
      ask('checkPersonalInfo', api.CheckPersonalInfo({ serialNumber }), ({ status = false, orderId = '', uploadUrl = '', headers }) => ({
        status,
        orderId,
        uploadUrl,
        headers: pairs(headers),
      })),
    // With ?? a default replaces just a missing field, and a status of false stays as it came. A
    // missing avatar gives "0" for both its id and its hash.
    checkAuthentication: () =>
      ask('checkAuthentication', api.CheckAuthentication({}), (check) => ({
        status: check.status ?? false,
        firstName: check.firstName ?? '',
        lastName: check.lastName ?? '',
        avatarId: String(check.avatarId ?? 0n),
        avatarAccessHash: String(check.avatarAccessHash ?? 0n),
        statusType: check.statusType ?? '',
        orderId: check.orderId ?? '',
        uploadUrl: check.uploadUrl ?? '',
        headers: pairs(check.headers),
      })),

    // The limits and dates may be left open and are then sent as undefined. Each of the amounts
    // has to be a number that long accepts, or the call throws and no voucher is asked for.
    createVoucher: (
      name,
      description,
      maximumUsage,
      fromEffectiveDate,
      toEffectiveDate,
      sumAmountTarget,
      amounts,
      currencyCode,
      maxAmount,
      minAmount,
      accountNumber,
    ) =>
      ask(
        'createVoucher',
        api.CreateVoucher({
          name,
          description,
          maximumUsage: optional(maximumUsage),
          fromEffectiveDate: optionalTime(fromEffectiveDate),
          toEffectiveDate: optionalTime(toEffectiveDate),
          sumAmountTarget: optional(sumAmountTarget),
          amounts: amounts.map(long),
          currencyCode,
          maxAmount: optional(maxAmount),
          minAmount: optional(minAmount),
          accountNumber,
        }),
        ({ result }) => result,
      ),
    changeVoucherStatus: (reference, statusType) => ask('changeVoucherStatus', api.ChangeVoucherStatus({ reference, statusType }), nothing),
    // The dates and sums become text. The two limits of a voucher may be missing: a maximumUsage
    // of 5 is given as "5", a missing one as null and not as the text "undefined".
    getVouchers: (offset, limit, reference, name, fromCreateDate = null, toCreateDate = null, accountNumber = null) =>
      ask(
        'getVouchers',
        api.Vouchers({
          offset: BigInt(offset),
          limit: BigInt(limit),
          reference: optionalText(reference),
          name: optionalText(name),
          fromCreateDate: optionalTime(fromCreateDate),
          toCreateDate: optionalTime(toCreateDate),
          accountNumber: optionalText(accountNumber),
        }),
        ({ vouchers, count }) => ({
          vouchers: vouchers.map(({ $: _, ...voucher }) => ({
            ...voucher,
            createDate: String(voucher.createDate),
            payOffSumAmount: String(voucher.payOffSumAmount),
            consumptionCount: String(voucher.consumptionCount),
            maximumUsage: textOrNull(voucher.maximumUsage),
            sumAmountTarget: textOrNull(voucher.sumAmountTarget),
          })),
          count: String(count),
        }),
      ),
    getVoucher: (reference) => ask('getVoucher', api.GetVoucher({ reference }), toVoucher),
    getInfoByQrCode: (reference) => ask('getInfoByQrCode', api.GetInfoByQrCode({ reference }), toQrVoucher),

    // Copies code and name by hand, so further fields of a brand don't reach the interface until
    // they are added here.
    getWalletRelationshipBrand: () =>
      ask('getWalletRelationshipBrand', api.GetWalletRelationshipBrand({}), ({ brands }) => ({
        brands: brands.map(({ code, name }) => ({ code, name })),
      })),
    // The first of two steps: the reference it gives is what verifyEnrollOtherWalletToBrand takes,
    // together with the otp.
    enrollOtherWalletToBrand: (brandCode, loginType) =>
      ask('enrollOtherWalletToBrand', api.EnrollOtherWalletToBrand({ brandCode, loginType }), ({ reference }) => reference),
    // Null passwords are left out of the request, but an empty one is sent as it is, because ?? is
    // used here and not optionalText.
    verifyEnrollOtherWalletToBrand: (reference, otp, password, confirmPassword) =>
      ask(
        'verifyEnrollOtherWalletToBrand',
        api.VerifyEnrollOtherWalletToBrand({
          reference,
          otp,
          password: password ?? undefined,
          confirmPassword: confirmPassword ?? undefined,
        }),
        nothing,
      ),
    removeOtherWalletFromBrand: (brandCode) => ask('removeOtherWalletToBrand', api.RemoveOtherWalletFromBrand({ brandCode }), nothing),
    createThirdAccount: (thirdId, thirdName, currency, description) =>
      ask(
        'createThirdAccount',
        api.CreateThirdAccount({ thirdId: long(thirdId), thirdName, currency, description }),
        ({ accountNumber, reference, date }) => ({ accountNumber, reference, date }),
      ),
    getThirdAccounts: (thirdId) =>
      ask('getThirdAccounts', api.GetThirdAccounts({ thirdId: long(thirdId) }), ({ accounts }) => rows(accounts)),
    changeAccountDescription: (accountNumber, description) =>
      ask('changeAccountDescription', api.ChangeAccountDescription({ accountNumber, description }), nothing),
    closeAccount: (thirdId) => ask('closeAccount', api.CloseAccount({ thirdId: long(thirdId) }), nothing),

    // The brand's settings are there without an account, too.
    async getBrandConfigsRaw() {
      // This doesn't go through run, so the catch does the turning into an interface error. The
      // await has to stay inside the try, or a rejected load would get past it.
      try {
        const config = parseJson(await modules.auth.getBrandConfigsRaw())
        // Null and arrays have the type "object" too, so both are ruled out by name. The error
        // thrown here passes through the catch below like any other.
        if (typeof config !== 'object' || config === null || Array.isArray(config)) throw new Error('Can not parse json.')
        return config
      } catch (failure) {
        throw toJsError(failure)
      }
    },
    async getBrandConfigs(): Promise<JsBrandConfig> {
      try {
        const config = await modules.auth.getBrandConfigs()
        // Numbers are given as text and accountPrice, which is iterated as pairs, as a list: an
        // entry of 3 and 500 becomes key 3 with the value "500". The qrReference is passed on
        // unchanged.
        return {
          authenticationType: String(config.authenticationType),
          authenticationPrice: String(config.authenticationPrice),
          minJoinGroupPrice: String(config.minJoinGroupPrice),
          maxJoinGroupPrice: String(config.maxJoinGroupPrice),
          minVoucherAmount: String(config.minVoucherAmount),
          maxVoucherAmount: String(config.maxVoucherAmount),
          qrReference: config.qrReference,
          groupAccountPrices: [...config.accountPrice].map(([key, price]) => ({ key, value: String(price) })),
          maxFileSize: String(config.maxFileSize),
        }
      } catch (failure) {
        throw toJsError(failure)
      }
    },
  }
}
