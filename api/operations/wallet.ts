import type {
  JsAuthenticationCheck,
  JsBrandConfig,
  JsPersonalInfoCheck,
  JsQrVoucher,
  JsThirdAccount,
  JsVoucher,
  JsVouchersPage,
  JsWalletAccount,
  JsWalletTenant,
  JsWalletTransaction,
  JsWalletTransactionState,
  JsWalletTransactionsPage,
  JsWalletUserInfo,
  LongArg,
  OptionalLong,
} from '../types'

/** Promises reject with a `JsError`. A rid or id that is missing or no number throws at once. */
export interface WalletOperations {
  getWalletUserInfo: () => Promise<JsWalletUserInfo>
  setWalletUserInfo: (
    firstName: string,
    lastName: string,
    nationalCode: string,
    shebaCode: string,
    cardNumber: string,
  ) => Promise<Pick<JsWalletUserInfo, 'firstName' | 'lastName'>>
  getWalletAccounts: () => Promise<readonly JsWalletAccount[]>
  /** Resolves with the address of the payment page. */
  newWalletCharge: (tenantCode: string, username: string, amount: LongArg, callbackUrl: string) => Promise<string>
  getWalletTenants: () => Promise<readonly JsWalletTenant[]>
  getWalletQRCode: (currencyCode: string) => Promise<string>
  /** Resolves with the name of the wallet's owner. */
  getUserInfoByQRCode: (qrCode: string) => Promise<string>
  /** The three transfers resolve with the tracking code. The server goes by the login, not by `tenantCode` and `username`. */
  transferByQRCode: (
    tenantCode: string,
    username: string,
    amount: LongArg,
    qrCode: string,
    description: string,
    rid: LongArg,
  ) => Promise<string>
  transferByUser: (
    tenantCode: string,
    username: string,
    amount: LongArg,
    recipientUid: number,
    description: string,
    currencyCode: string,
    rid: LongArg,
  ) => Promise<string>
  transferToBank: (accountNumber: string, amount: LongArg, description: string, rid: LongArg) => Promise<string>
  getWalletTransaction: (rid: LongArg) => Promise<JsWalletTransactionState>
  getWalletTransactionInfo: (id: LongArg) => Promise<JsWalletTransaction>
  /** Dates in epoch milliseconds. */
  getWalletTransactions: (
    offset: number,
    limit: number,
    accountNumber: string | null,
    ascending: boolean,
    includeDone: boolean,
    includePending: boolean,
    includeCanceled: boolean,
    fromDate?: OptionalLong,
    toDate?: OptionalLong,
    voucherReference?: string,
    transactionTypes?: readonly string[],
  ) => Promise<JsWalletTransactionsPage>
  /** `birthDate` as year, month and day with slashes, in the calendar of the interface. */
  startAuthentication: (nationalCode: string, birthDate: string) => Promise<{ status: boolean }>
  checkPersonalInfo: (serialNumber: string) => Promise<JsPersonalInfoCheck>
  checkAuthentication: () => Promise<JsAuthenticationCheck>
  /** Resolves with the new voucher's reference. */
  createVoucher: (
    name: string,
    description: string,
    maximumUsage: OptionalLong,
    fromEffectiveDate: OptionalLong,
    toEffectiveDate: OptionalLong,
    sumAmountTarget: OptionalLong,
    amounts: readonly LongArg[],
    currencyCode: string,
    maxAmount: OptionalLong,
    minAmount: OptionalLong,
    accountNumber: string,
  ) => Promise<string>
  changeVoucherStatus: (reference: string, statusType: string) => Promise<null>
  getVouchers: (
    offset: number,
    limit: number,
    reference?: string | null,
    name?: string | null,
    fromCreateDate?: OptionalLong,
    toCreateDate?: OptionalLong,
    accountNumber?: string | null,
  ) => Promise<JsVouchersPage>
  getVoucher: (reference: string) => Promise<JsVoucher>
  /** Accounts that belong to a group: `thirdId` is the group's id. */
  createThirdAccount: (thirdId: LongArg, thirdName: string, currency: string, description: string) => Promise<JsThirdAccount>
  getThirdAccounts: (thirdId: LongArg) => Promise<readonly JsWalletAccount[]>
  changeAccountDescription: (accountNumber: string, description: string) => Promise<null>
  closeAccount: (thirdId: LongArg) => Promise<null>
  /** The brand's settings with the keys the service gives them. */
  getBrandConfigsRaw: () => Promise<Record<string, unknown>>
  /** Also renews the size limit for uploads. */
  getBrandConfigs: (unused?: unknown) => Promise<JsBrandConfig>

  // ---- For other programs: no screen calls these.

  getInfoByQrCode: (reference: string) => Promise<JsQrVoucher>
  getWalletRelationshipBrand: () => Promise<{ brands: readonly { code: string; name: string }[] }>
  /** Resolves with the reference that the verification asks for. */
  enrollOtherWalletToBrand: (brandCode: string, loginType: string) => Promise<string>
  verifyEnrollOtherWalletToBrand: (
    reference: string,
    otp: string,
    password?: string | null,
    confirmPassword?: string | null,
  ) => Promise<null>
  removeOtherWalletFromBrand: (brandCode: string) => Promise<null>
}
