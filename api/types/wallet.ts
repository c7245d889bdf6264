import type { KeyValue, LongText } from './values'

export interface JsWalletAccount {
  tenantCode: string
  username: string
  accountNumber: string
  currencyCode: string
  status: string
  balance: string
  tenantName: string
  description: string
  type: string
  isVirtual: boolean
  typeCode: string
}

export interface JsWalletTenant {
  code: string
  name: string
  desc: string
  isCurrent: boolean
}

export interface JsWalletUserInfo {
  firstName: string
  lastName: string
  nationalCode: string
  shebaCode: string
  cardNumber: string
  /** 0: identity not checked; 1 and 2: the levels of a finished check. */
  status: number
}

interface TransactionBase {
  id: LongText
  accountNumber: string
  currencyCode: string
  date: number
  desc: string
  /** Above zero for income, below for expense. */
  amount: string
  balance: string
  typeCode: string
  stateCode: string
  entryDate: number
  currency: string
  state: string
  typeTitle: string
  person: string
  /** The member is missing while the transaction isn't posted. */
  postDate?: number
}

/** A line of the transaction list. */
export interface JsWalletTransactionItem extends TransactionBase {
  reference: string
  username: string
  userId: number
  personId: number
}

export interface JsWalletTransactionsPage {
  transactions: readonly JsWalletTransactionItem[]
  count: LongText
}

/** All that is known of one transaction. */
export interface JsWalletTransaction extends TransactionBase {
  mediaId: LongText
  mediaSerialNumber: string
  mediaTypeId: LongText
  mediaTypeCode: string
  mediaTypeDescription: string
  voucherReference: string
  voucherName: string
  iban: string
  ibanOwnerName: string
  fromAccountNumber: string
  fromAccountOwnerIdentifier: string
  fromAccountOwnerName: string
  toAccountNumber: string
  toAccountOwnerIdentifier: string
  toAccountOwnerName: string
  operation: string
  operationDescription: string
  fromCardNumber: string
  toCardNumber: string
  traceNumber: string
}

export interface JsWalletTransactionState {
  reference: string
  stateCode: string
}

interface VoucherBase {
  name: string
  description: string
  username: string
  currency: string
  accountNumber: string
  tenant: string
  maximumUsage: LongText | null
  fromEffectiveDate: LongText | null
  toEffectiveDate: LongText | null
  /** The prices on offer; empty when the payer names the amount. */
  amounts: readonly LongText[]
  maxAmount: LongText | null
  minAmount: LongText | null
  sumAmountTarget: LongText | null
  stateType: string
  createDate: LongText
  reference: string
}

export interface JsVoucher extends VoucherBase {
  consumptionCount: LongText | null
  payOffSumAmount: LongText
  userId: number
}

/** The voucher behind a QR code. */
export interface JsQrVoucher extends VoucherBase {
  voucherType: string
}

export interface JsVoucherItem {
  reference: string
  name: string
  statusType: string
  createDate: LongText
  description: string
  payOffSumAmount: LongText
  consumptionCount: LongText
  maximumUsage: LongText | null
  sumAmountTarget: LongText | null
  accountNumber: string
}

export interface JsVouchersPage {
  vouchers: readonly JsVoucherItem[]
  count: LongText
}

/** Where and how the identity check takes its pictures. */
export interface JsPersonalInfoCheck {
  status: boolean
  orderId: string
  uploadUrl: string
  headers: readonly KeyValue[]
}

export interface JsAuthenticationCheck extends JsPersonalInfoCheck {
  firstName: string
  lastName: string
  avatarId: LongText
  avatarAccessHash: LongText
  /** Names the step at which the check goes on. */
  statusType: string
}

export interface JsThirdAccount {
  accountNumber: string
  reference: string
  date: string
}

export interface JsBrandConfig {
  authenticationType: LongText
  authenticationPrice: LongText
  minJoinGroupPrice: LongText
  maxJoinGroupPrice: LongText
  minVoucherAmount: LongText
  maxVoucherAmount: LongText
  qrReference: string
  /** What an account costs, by the kind of group that owns it. */
  groupAccountPrices: readonly KeyValue[]
  /** In bytes; the text "null" when the service sets no limit. */
  maxFileSize: LongText
}
